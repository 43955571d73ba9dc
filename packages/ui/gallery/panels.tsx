import { PanelResizer } from '@tevu/ui/panel-resizer.tsx';
import { createSignal } from 'solid-js';
import { Specimen } from './frame/specimen.tsx';

const plane = { padding: '12px', 'border-radius': '16px', overflow: 'hidden', background: 'var(--tevu-bg-surface)' };

export default () => {
  const [left, setLeft] = createSignal(280);
  const [compact, setCompact] = createSignal(false);
  const [right, setRight] = createSignal(320);
  return (
    <Specimen title="Drag the edges, or use their arrow keys" wide>
      <div style={{ display: 'flex', gap: '4px', height: '320px' }}>
        <div
          id="left-panel"
          style={{ ...plane, flex: 'none', width: `${compact() ? 88 : left()}px`, 'box-sizing': 'border-box' }}
        >
          {compact() ? 'Compact' : `${left()} px`}
        </div>
        <PanelResizer
          label="Resize the sidebar"
          controls="left-panel"
          direction="left"
          value={left()}
          defaultValue={280}
          min={128}
          max={400}
          onResize={setLeft}
          onResizeEnd={setLeft}
          snap={{
            compactValue: 88,
            compact: compact(),
            collapseThreshold: 110,
            expandThreshold: 118,
            onCompactChange: setCompact,
          }}
        />
        <div style={{ ...plane, flex: 1, 'min-width': 0 }}>Conversation</div>
        <PanelResizer
          label="Resize the panel"
          controls="right-panel"
          direction="right"
          value={right()}
          defaultValue={320}
          min={220}
          max={600}
          onResize={setRight}
          onResizeEnd={setRight}
        />
        <div id="right-panel" style={{ ...plane, flex: 'none', width: `${right()}px`, 'box-sizing': 'border-box' }}>
          {right()} px
        </div>
      </div>
    </Specimen>
  );
};
