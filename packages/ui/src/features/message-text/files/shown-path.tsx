import { useText } from '../../../text.tsx';
import { useMessageScope } from '../message-scope.tsx';
import { shortPath } from './short-path.ts';

/** A path in short, and whole under the pointer. */
export const ShownPath = (props: { path: string; class?: string | undefined }) => {
  const { t } = useText();
  const scope = useMessageScope();
  return (
    <span class={props.class} title={props.path}>
      {props.path === scope.workspacePath ? t('island.approval.workspace') : shortPath(props.path, scope.workspacePath)}
    </span>
  );
};
