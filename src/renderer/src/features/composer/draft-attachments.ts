import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { attachmentReferenceIds } from '@tevu/contracts/message-markers';
import type { ComposerDraft } from './draft.ts';

/**
 * The draft with another text. A file whose token went leaves with it, into `released`, and comes back with a token that an undo
 * brought back.
 */
export const draftWithText = (draft: ComposerDraft, text: string, released: Map<string, AttachmentSummary>): ComposerDraft => {
  const before = attachmentReferenceIds(draft.text);
  const now = attachmentReferenceIds(text);
  if (before.size === 0 && now.size === 0) return { ...draft, text };
  const held = new Set(draft.attachments.map(({ id }) => id));
  const isGone = ({ id }: AttachmentSummary): boolean => before.has(id) && !now.has(id);
  for (const file of draft.attachments.filter(isGone)) released.set(file.id, file);
  const restored = [...now].flatMap((id) => (held.has(id) ? [] : (released.get(id) ?? [])));
  return { ...draft, text, attachments: [...draft.attachments.filter((file) => !isGone(file)), ...restored] };
};
