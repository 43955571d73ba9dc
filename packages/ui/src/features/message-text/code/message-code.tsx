import { Match, Switch } from 'solid-js';
import type { Drawing } from '../drawing/drawing.ts';
import { CodeBlock, CompactCodeBlock } from './code-block.tsx';
import { CodePreview, type PreviewKind } from './code-preview.tsx';
import { codeInfo } from './languages.ts';

const previews: Readonly<Partial<Record<string, PreviewKind>>> = {
  html: 'html',
  htm: 'html',
  mermaid: 'diagram',
  mmd: 'diagram',
};

/** A fence of a message. What can be drawn from its code is drawn once the code is whole. */
export const MessageCode = (props: { code: string; language: string; isGrowing: boolean; on: Drawing }) => {
  const info = () => codeInfo(props.language);
  const kind = () => (props.isGrowing ? undefined : previews[info().language.toLowerCase()]);
  return (
    <Switch
      fallback={<CodeBlock code={props.code} language={info().language} title={info().fileName} streaming={props.isGrowing} />}
    >
      <Match when={!props.on.hasPreviews}>
        <CompactCodeBlock code={props.code} />
      </Match>
      <Match when={kind()}>
        {(found) => (
          <CodePreview code={props.code} language={info().language} kind={found()} onOpenLink={props.on.scope.onOpenLink} />
        )}
      </Match>
    </Switch>
  );
};
