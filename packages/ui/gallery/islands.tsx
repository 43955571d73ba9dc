/*
 * Shows the dynamic island in both display modes, each once compact and once expanded. Every
 * Island owns its state: the component receives it and reports changes through onStateChange, so
 * the four on the page open and close independently.
 */
import { ProductMark } from '@tevu/brand/product-mark.tsx';
import { Button } from '@tevu/ui/button.tsx';
import { DynamicIsland, type IslandState } from '@tevu/ui/dynamic-island.tsx';
import { createSignal } from 'solid-js';
import { Specimen } from './frame/specimen.tsx';

/**
 * The start prop only seeds the signal; changing it later would not move the island. Deny sets the
 * same signal to compact, so a button inside the content closes it just as the component's own
 * changes do, while Allow has no handler and leaves it open.
 */
const Island = (props: { mode: 'notch' | 'island'; start: IslandState }) => {
  const [state, setState] = createSignal(props.start);
  return (
    <div style={{ height: '200px' }}>
      <DynamicIsland
        label="Otto"
        displayMode={props.mode}
        state={state()}
        onStateChange={setState}
        hoverBehavior="expand"
        compactLeading={<ProductMark width={16} height={16} />}
        compactTrailing="2"
        sharedLeading
        expandedContent={
          <>
            <p style={{ 'font-weight': 500 }}>Otto wants to run a command</p>
            <p style={{ color: 'var(--tevu-text-muted)' }}>git push origin export-in-batches</p>
            <div style={{ display: 'flex', gap: '8px', 'margin-top': '12px' }}>
              <Button size="sm">Allow</Button>
              <Button size="sm" variant="secondary" onClick={() => setState('compact')}>
                Deny
              </Button>
            </div>
          </>
        }
      />
    </div>
  );
};

export default () => (
  <>
    <Specimen title="At a notch">
      <Island mode="notch" start="compact" />
    </Specimen>
    <Specimen title="At a notch, open">
      <Island mode="notch" start="expanded" />
    </Specimen>
    <Specimen title="On any other display">
      <Island mode="island" start="compact" />
    </Specimen>
    <Specimen title="On any other display, open">
      <Island mode="island" start="expanded" />
    </Specimen>
  </>
);
