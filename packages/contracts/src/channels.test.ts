/*
 * Checks the channel decoders against small hand-made values: what a draft may hold, how a page in
 * an older form is read, and which commands and cursors are refused. The constants build on one
 * another, `channel` on `draft` and `row` on `message`. Tests spread them into new objects and
 * leave them unchanged, so no test depends on the order.
 */
import { describe, expect, it } from 'vitest';
import { decodeChannelPage, isChannelDraft, isChannelPreview, parseChannelCommand, parseChannelRead } from './channels.ts';

const draft = { name: 'Design', title: '', instructions: '', members: [{ agentId: 'a' }], leadAgentId: 'a' };
const channel = { ...draft, id: 'c', archived: false, revision: 0, createdAt: '2026-01-01' };
const message = { id: 'm', author: 'user', text: 'Hi', createdAt: '2026-01-01', status: 'completed' };
const row = {
  id: 'm',
  channelId: 'c',
  sequence: 1,
  author: { kind: 'member', id: 'p', name: 'Ada' },
  taskId: null,
  superseded: false,
  message,
};

describe('a channel', () => {
  // Each case changes one field of `draft`, so the refusal can be laid to that field: 'b' is no
  // member, since 'a' is the only one.
  it.each([
    ['a lead from outside', { ...draft, leadAgentId: 'b' }],
    ['a member twice', { ...draft, members: [{ agentId: 'a' }, { agentId: 'a' }] }],
    ['a name of blanks', { ...draft, name: ' ' }],
  ])('is refused with %s', (_name, value) => expect(isChannelDraft(value)).toBe(false));

  it('reads in its older form, and without what cannot be read', () => {
    // The older form has `purpose` and neither of these two fields. Reading is expected to move
    // `purpose` to `instructions` and to fill in an empty title.
    const { title: _title, instructions: _instructions, ...older } = channel;
    const system = { ...row, id: 'x', author: { ...row.author, kind: 'system' } };
    const page = { messages: [row, system], tasks: [], olderCursor: null, throughSequence: 1 };
    const read = decodeChannelPage({ ...page, channel: { ...older, purpose: 'Draw' } });
    // The row by a `system` author is dropped and the rest of the page survives; a null channel,
    // below, refuses the whole page.
    expect(read).toEqual({ ...page, channel: { ...channel, instructions: 'Draw' }, messages: [row] });
    expect(() => decodeChannelPage({ ...page, channel: null })).toThrow('Invalid channel conversation response.');
  });

  it('is asked exactly', () => {
    const send = { type: 'send', operationId: 'o', channelId: 'c', recipientAgentId: null, replyToMessageId: null };
    // Blank text fails only because there is no attachment; the next line passes with empty text
    // and one file.
    expect(() => parseChannelCommand({ ...send, text: ' ', attachmentDraftIds: [] })).toThrow('Provide a channel message.');
    expect(parseChannelCommand({ ...send, text: '', attachmentDraftIds: ['f'] }).type).toBe('send');
    expect(() => parseChannelCommand({ ...send, type: 'destroy' })).toThrow('Invalid channel command.');
    expect(() => parseChannelRead({ channelId: 'c', beforeSequence: -1 })).toThrow('Provide a valid channel and message cursor.');
    expect(isChannelPreview({ authorName: 'A', text: 'x', at: '', routing: false })).toBe(false);
  });
});
