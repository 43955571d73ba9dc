import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { createEffect, createMemo, createSignal, on, Show } from 'solid-js';
import { fileReferenceName } from '../files/file-references.ts';
import { isPictureFile, linkFileTarget, mentionedFileTarget, messageFileDirectory } from '../files/local-files.ts';
import type { LightboxOpening } from '../lightbox/lightbox.tsx';
import type { BlockNode, InlineNode } from '../markdown/message-nodes.ts';
import { parseMessage } from '../markdown/parse.ts';
import { type FileTarget, useMessageScope } from '../message-scope.tsx';
import { ImageGallery } from './image-gallery.tsx';
import { ImageGeneration } from './image-generation.tsx';

const IMAGE_FILE_LIMIT = 12;

const inlineOf = function* (nodes: readonly InlineNode[]): Generator<InlineNode> {
  for (const node of nodes) {
    yield node;
    if ('children' in node) yield* inlineOf(node.children);
  }
};

const wordsOf = function* (blocks: readonly BlockNode[]): Generator<InlineNode> {
  for (const block of blocks) {
    if (block.type === 'paragraph' || block.type === 'heading') yield* inlineOf(block.children);
    if (block.type === 'quote') yield* wordsOf(block.children);
    if (block.type === 'list') for (const item of block.items) yield* wordsOf(item.children);
    if (block.type === 'table')
      for (const row of [{ cells: block.head }, ...block.rows]) for (const cell of row.cells) yield* inlineOf(cell.children);
  }
};

/** The picture files that a text names in code and links, each once, in their order. */
export const messageImageFiles = (blocks: readonly BlockNode[], folder: FileTarget | undefined): readonly FileTarget[] => {
  const found = new Map<string, FileTarget>();
  for (const node of wordsOf(blocks)) {
    const target =
      node.type === 'code'
        ? mentionedFileTarget(node.text, folder)
        : node.type === 'link'
          ? linkFileTarget(node.target)
          : undefined;
    if (target && isPictureFile(target))
      found.set(`${target.kind}:${target.path}`, found.get(`${target.kind}:${target.path}`) ?? target);
  }
  return [...found.values()].slice(0, IMAGE_FILE_LIMIT);
};

interface NamedPicture {
  readonly target: FileTarget;
  readonly image: AttachmentSummary;
}

/** The pictures that an answer names, below it. */
export const NamedPictures = (props: { text: string; onOpen: (opening: LightboxOpening) => void }) => {
  const scope = useMessageScope();
  const [pictures, setPictures] = createSignal<readonly NamedPicture[]>([]);
  const targets = createMemo(() => {
    // Only names with the ending of a picture are worth a reading.
    if (!/\.(?:png|jpe?g|gif|webp|avif)\b/i.test(props.text)) return [];
    return messageImageFiles(parseMessage(props.text).blocks, messageFileDirectory(props.text));
  });
  const load = async (target: FileTarget): Promise<NamedPicture | undefined> => {
    const address = await scope.loadPictureFile?.(target).catch(() => null);
    if (!address) return undefined;
    const file = { id: `file:${target.kind}:${target.path}`, name: fileReferenceName(target.path), size: 0 } as const;
    return { target, image: { ...file, kind: 'image', mimeType: 'image/*', previewKind: 'image', previewUrl: address } };
  };
  createEffect(
    on(targets, async (wanted) => {
      const found = await Promise.all(wanted.map(load));
      if (targets() === wanted) setPictures(found.filter((picture) => picture !== undefined));
    }),
  );
  const images = () => pictures().map(({ image }) => image);
  const open = (image: AttachmentSummary, origin: HTMLElement) =>
    props.onOpen({ images: images(), index: images().indexOf(image), origin });
  const download = () => {
    const save = scope.onDownloadFile;
    return (
      save &&
      (({ id }: AttachmentSummary) => {
        const picture = pictures().find(({ image }) => image.id === id);
        if (picture) save(picture.target);
      })
    );
  };
  return (
    <Show when={images().length > 0}>
      <Show
        when={images().length === 1 && images()[0]}
        fallback={<ImageGallery images={images()} onOpen={open} onDownload={download()} />}
      >
        {(image) => (
          <ImageGeneration
            presentation="attachment"
            status="completed"
            prompt={image().name}
            attachment={image()}
            onPreview={open}
            onDownload={download()}
          />
        )}
      </Show>
    </Show>
  );
};
