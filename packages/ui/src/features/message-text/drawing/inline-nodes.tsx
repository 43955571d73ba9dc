/*
 * Draws the inline nodes of a block, split into finished ones and at most one open node at the
 * end. Finished nodes go through `drawNode` and are kept by identity, while the open one goes to
 * OpenNode, which holds on to its elements as words are added. Styled nodes and link labels come
 * back to InlineNodes for their children, so the growing place can lie several levels deep.
 */
import { For, type JSX, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { FileChip } from '../files/file-chip.tsx';
import { linkFileTarget, mentionedFileTarget } from '../files/local-files.ts';
import { Formula } from '../formulas/formula.tsx';
import type { InlineNode } from '../markdown/message-nodes.ts';
import { MessagePicture } from '../pictures/message-picture.tsx';
import type { Drawing } from './drawing.ts';
import { MessageLink } from './message-link.tsx';
import { drawWords, GrowingWords } from './plain-words.tsx';
import { Tag } from './tag.tsx';

/**
 * The first test does without the folder, so that code which names no file never listens to
 * `on.folder()`. What passes is looked up again with the folder, and follows it when it changes.
 */
const drawCode = (text: string, on: Drawing): JSX.Element => {
  if (on.isStill || !mentionedFileTarget(text, undefined)) return <code>{text}</code>;
  return (
    <Show when={mentionedFileTarget(text, on.folder())} fallback={<code>{text}</code>}>
      {(file) => <FileChip target={file()} />}
    </Show>
  );
};

const drawLink = (target: string, children: readonly InlineNode[], on: Drawing): JSX.Element => {
  // The label is drawn still, because a chip or link inside it would put one pressable thing into
  // another.
  const label = () => <InlineNodes nodes={children} on={{ ...on, isStill: true }} />;
  // A file target wins over a web address. In a still drawing neither is pressable: no target is
  // looked for, and MessageLink leaves only the words.
  const file = on.isStill ? undefined : linkFileTarget(target);
  if (file) return <FileChip target={file}>{label()}</FileChip>;
  return (
    <MessageLink address={target} on={on}>
      {label()}
    </MessageLink>
  );
};

const tags = { strong: 'strong', emphasis: 'em', deleted: 'del' } as const;

/** A finished node never changes, so it is drawn once. */
const drawNode = (node: InlineNode, on: Drawing): JSX.Element => {
  switch (node.type) {
    case 'text':
      return drawWords(node.text, on);
    case 'code':
      return drawCode(node.text, on);
    case 'strong':
      return (
        <strong>
          <InlineNodes nodes={node.children} on={on} />
        </strong>
      );
    case 'emphasis':
      return (
        <em>
          <InlineNodes nodes={node.children} on={on} />
        </em>
      );
    case 'deleted':
      return (
        <del>
          <InlineNodes nodes={node.children} on={on} />
        </del>
      );
    case 'break':
      return <br />;
    case 'formula':
      return <Formula source={node.source} isDisplay={node.isDisplay} raw={node.raw} />;
    case 'link':
      return drawLink(node.target, node.children, on);
    case 'picture':
      return <MessagePicture address={node.address} description={node.description} on={on} />;
    case 'tag':
      return <Tag marker={node.text} on={on} />;
  }
};

/** The node at the place where the text grows. What has words stays and takes more of them. */
const OpenNode = (props: { node: InlineNode; on: Drawing }) => {
  // Undefined, not an empty string, stands for a node without words, so an open text that is still
  // empty already counts as text.
  const words = () => (props.node.type === 'text' ? props.node.text : undefined);
  // Gives the node itself, so that its type is narrowed for `tags` and `children`. An open styled
  // node keeps its element while its children grow; other kinds, such as code or links, are drawn
  // anew with each new node.
  const styled = () => {
    const { node } = props;
    return node.type === 'strong' || node.type === 'emphasis' || node.type === 'deleted' ? node : undefined;
  };
  return (
    <Show
      when={words() !== undefined}
      fallback={
        <Show when={styled()} fallback={drawNode(props.node, props.on)}>
          {(node) => (
            <Dynamic component={tags[node().type]}>
              <InlineNodes nodes={node().children} on={props.on} />
            </Dynamic>
          )}
        </Show>
      }
    >
      <GrowingWords text={words() ?? ''} on={props.on} />
    </Show>
  );
};

export const InlineNodes = (props: { nodes: readonly InlineNode[]; on: Drawing }) => {
  // Only the last node is asked whether it is open. Of a finished and an open node, For gets the
  // first and OpenNode the second; once the second is finished, it moves to For and is drawn by
  // `drawNode`. An empty list draws nothing.
  const open = () => {
    const last = props.nodes.at(-1);
    return last?.isOpen ? last : undefined;
  };
  return (
    <>
      <For each={open() ? props.nodes.slice(0, -1) : props.nodes}>{(node) => drawNode(node, props.on)}</For>
      <Show when={open()}>{(node) => <OpenNode node={node()} on={props.on} />}</Show>
    </>
  );
};
