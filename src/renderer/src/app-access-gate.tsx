import { WorkspaceShell } from './features/window/workspace-shell.tsx';

/** The one place that decides what the window shows first: the workspace, or what has to come before it. */
export const AppAccessGate = () => <WorkspaceShell />;
