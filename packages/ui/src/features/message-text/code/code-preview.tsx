import { Tabs } from '@kobalte/core/tabs';
import { createEffect, createSignal, Match, on, Show, Switch } from 'solid-js';
import { Dialog } from '../../../dialog.tsx';
import { documentColorScheme } from '../../../document-color-scheme.ts';
import { MaximizeIcon } from '../../../icon.tsx';
import { IconButton } from '../../../icon-button.tsx';
import { SlidingTabs } from '../../../sliding-tabs.tsx';
import { useText } from '../../../text.tsx';
import { DiagramCanvas } from '../diagrams/diagram-canvas.tsx';
import { type DiagramState, drawDiagram } from '../diagrams/diagrams.ts';
import { CodeBlock, CodeLines } from './code-block.tsx';
import './code-preview.css';
import { HtmlPreviewFrame } from './html-preview-frame.tsx';

export type PreviewKind = 'html' | 'diagram';

export interface CodePreviewProps {
  readonly code: string;
  readonly language: string;
  readonly kind: PreviewKind;
  readonly onOpenLink?: ((address: string) => void) | undefined;
}

/** The drawing of a source in the colours that the page has now. */
const createDiagram = (source: () => string | undefined) => {
  const [state, setState] = createSignal<DiagramState>({ kind: 'drawing' });
  createEffect(
    on([source, documentColorScheme], async ([text, scheme]) => {
      if (text === undefined) return;
      const drawn = await drawDiagram(text, scheme);
      if (source() === text && documentColorScheme() === scheme) setState(drawn);
    }),
  );
  return state;
};

/** A page or a diagram, with its code behind a switch. */
export const CodePreview = (props: CodePreviewProps) => {
  const text = useText();
  const { t } = text;
  const isDiagram = () => props.kind === 'diagram';
  const diagram = createDiagram(() => (isDiagram() ? props.code : undefined));
  const drawn = () => {
    const state = diagram();
    return state.kind === 'ready' ? state : undefined;
  };
  const problem = (): string | undefined => {
    const state = diagram();
    if (state.kind === 'invalid') return t('chat.preview.invalidDiagram');
    return state.kind === 'unavailable' ? t('chat.preview.noDiagram') : undefined;
  };
  const [isEnlarged, setEnlarged] = createSignal(false);
  const title = () => (isDiagram() ? t('chat.preview.diagram') : t('chat.preview.page'));
  const code = () => (
    <pre>
      <CodeLines code={props.code} language={props.language} />
    </pre>
  );
  const preview = (fill: boolean) => (
    <Switch fallback={<p class="tevu-code-preview-note">{t('chat.preview.drawing')}</p>}>
      <Match when={!isDiagram()}>
        <HtmlPreviewFrame html={props.code} title={title()} fill={fill} onOpenLink={props.onOpenLink} />
      </Match>
      <Match when={drawn()}>
        {(state) => (
          <Show when={fill} fallback={<img class="tevu-code-preview-diagram" src={state().picture} alt={title()} />}>
            <DiagramCanvas picture={state().picture} width={state().width} height={state().height} title={title()} />
          </Show>
        )}
      </Match>
    </Switch>
  );
  return (
    <Show
      when={problem() === undefined}
      fallback={
        <CodeBlock
          code={props.code}
          language={props.language}
          body={
            <>
              <p class="tevu-code-preview-note">{problem()}</p>
              {code()}
            </>
          }
        />
      }
    >
      <SlidingTabs.Root defaultValue={isDiagram() ? 'preview' : 'code'} class="tevu-code-preview">
        <CodeBlock
          code={props.code}
          language={props.language}
          actions={
            <SlidingTabs.List size="sm" aria-label={t('chat.preview.switchLabel')}>
              <SlidingTabs.Trigger value="preview">{t('chat.preview.preview')}</SlidingTabs.Trigger>
              <SlidingTabs.Trigger value="code">{t('chat.preview.code')}</SlidingTabs.Trigger>
            </SlidingTabs.List>
          }
          trailingActions={
            <IconButton size="icon-xs" label={t('chat.preview.expandLabel')} data-sound-open="" onClick={() => setEnlarged(true)}>
              <MaximizeIcon />
            </IconButton>
          }
          body={
            <>
              <Tabs.Content value="preview">{preview(false)}</Tabs.Content>
              <Tabs.Content value="code">{code()}</Tabs.Content>
            </>
          }
        />
      </SlidingTabs.Root>
      <Dialog open={isEnlarged()} onOpenChange={setEnlarged}>
        <Dialog.Content class="tevu-code-preview-dialog">
          <Dialog.Title>{title()}</Dialog.Title>
          <div class="tevu-code-preview-stage">{preview(true)}</div>
          <Dialog.Close />
        </Dialog.Content>
      </Dialog>
    </Show>
  );
};
