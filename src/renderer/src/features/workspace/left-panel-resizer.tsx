import { PanelResizer } from '@tevu/ui/panel-resizer.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { LEFT_PANEL, useLayout } from './layout-context.tsx';

/** Between the chats' names and the chats. */
export const WorkspaceLeftPanelResizer = () => {
  const { t } = useText();
  const { leftPanelWidth, setLeftPanelWidth, saveLeftPanelWidth, leftPanelCompact, setSidebarCollapsed } = useLayout();
  return (
    <PanelResizer
      class="left-panel-resizer"
      label={t('app.leftPanel.resize')}
      controls="agent-sidebar"
      direction="left"
      value={leftPanelWidth()}
      defaultValue={LEFT_PANEL.default}
      min={LEFT_PANEL.min}
      max={LEFT_PANEL.max}
      onResize={setLeftPanelWidth}
      onResizeEnd={saveLeftPanelWidth}
      snap={{
        compact: leftPanelCompact(),
        compactValue: LEFT_PANEL.compact,
        collapseThreshold: LEFT_PANEL.collapseBelow,
        expandThreshold: LEFT_PANEL.expandFrom,
        onCompactChange: setSidebarCollapsed,
      }}
    />
  );
};
