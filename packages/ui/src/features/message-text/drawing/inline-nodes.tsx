import { type Component, Index, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { FileChip } from '../files/file-chip.tsx';
import { linkFileTarget, mentionedFileTarget } from '../files/local-files.ts';
import { Formula } from '../formulas/formula.tsx';
import type { InlineNode } from '../markdown/message-nodes.ts';
import { MessagePicture } from '../pictures/message-picture.tsx';
import type { Drawing } from './drawing.ts';
import { MessageLink } from './message-link.tsx';
import { Tag } from './tag.tsx';
import { TextRun } from './text-run.tsx';

type NodeOf<Type extends InlineNode['type']> = Extract<InlineNode, { type: Type }>;
type Draw<Type extends InlineNode['type']> = Component<{ node: NodeOf<Type>; on: Drawing }>;

const Text: Draw<'text'> = (props) => <TextRun text={props.node.text} isOpen={props.node.isOpen} isMarkdown on={props.on} />;

const styled =
  (tag: 'strong' | 'em' | 'del'): Component<{ node: { children: readonly InlineNode[] }; on: Drawing }> =>
  (props) => (
    <Dynamic component={tag}>
      <InlineNodes nodes={props.node.children} on={props.on} />
    </Dynamic>
  );

const Code: Draw<'code'> = (props) => {
  const file = () => (props.on.isStill ? undefined : mentionedFileTarget(props.node.text, props.on.folder()));
  return (
    <Show when={file()} fallback={<code>{props.node.text}</code>}>
      {(target) => <FileChip target={target()} />}
    </Show>
  );
};

const Link: Draw<'link'> = (props) => {
  const file = () => (props.on.isStill ? undefined : linkFileTarget(props.node.target));
  const still = { ...props.on, isStill: true };
  const label = () => <InlineNodes nodes={props.node.children} on={still} />;
  return (
    <Show
      when={file()}
      fallback={
        <MessageLink address={props.node.target} on={props.on}>
          {label()}
        </MessageLink>
      }
    >
      {(target) => <FileChip target={target()}>{label()}</FileChip>}
    </Show>
  );
};

const drawings: { readonly [Type in InlineNode['type']]: Draw<Type> } = {
  text: Text,
  code: Code,
  strong: styled('strong'),
  emphasis: styled('em'),
  deleted: styled('del'),
  break: () => <br />,
  formula: (props) => <Formula source={props.node.source} isDisplay={props.node.isDisplay} raw={props.node.raw} />,
  link: Link,
  picture: (props) => <MessagePicture address={props.node.address} description={props.node.description} on={props.on} />,
  tag: (props) => (
    <Show when={props.node.text} keyed>
      {(marker) => <Tag marker={marker} on={props.on} />}
    </Show>
  ),
};

export const InlineNodes = (props: { nodes: readonly InlineNode[]; on: Drawing }) => (
  <Index each={props.nodes}>
    {(node) => (
      <Dynamic component={drawings[node().type] as Component<{ node: InlineNode; on: Drawing }>} node={node()} on={props.on} />
    )}
  </Index>
);
