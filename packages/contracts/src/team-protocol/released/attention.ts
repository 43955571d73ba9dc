/** What agents do and ask, as the released versions carry it. */
import { boolean, list, nullable, oneOf, record, text, where } from '../../decoder-kit.ts';
import { hue, id, seed, timeText, waitingId } from './values.ts';

/**
 * Rules for approvals, for handing a browser tab to a person, and for a short picture of what
 * agents are doing. approvalOf gives the full approval and the shortened one in the snapshot the
 * same fields under different limits. The snapshot is first checked list by list, then as a whole
 * for what waits.
 */
const place = { botId: id, threadId: id, turnId: id };
const short = text(240);

/**
 * line bounds command and reason; path bounds cwd, grantRoot and the entries of both file lists;
 * paths is how many entries a list may have.
 */
const approvalOf = (line: typeof short, path: typeof short, paths: number) => ({
  requestId: waitingId,
  ...place,
  kind: oneOf(['command', 'file-change', 'permissions']),
  command: nullable(line),
  cwd: nullable(path),
  reason: nullable(line),
  grantRoot: nullable(path),
  permissions: nullable(record({ fileSystem: record({ read: list(path, paths), write: list(path, paths) }), network: boolean })),
});
/**
 * The full form allows 100 paths of 4096 characters, against 3 of 240 in the snapshot, which adds
 * truncated beside them.
 */
export const approval = record(approvalOf(text(100_000), text(4096), 100));
export const takeover = record({ requestId: waitingId, ...place, tabId: id });

/**
 * Tighter than the question in conversations.ts: 240 characters against 2000 for the question, 120
 * against 2000 for a description.
 */
const runtimeQuestion = record({
  id,
  header: text(80),
  question: short,
  isSecret: boolean,
  options: nullable(list(record({ label: text(120), description: text(120) }), 5)),
});
/**
 * The three pending lists may hold 4 entries apiece, but runtimeSnapshot also bounds their sum: 2
 * prompts, 1 approval and 1 takeover pass, while 2, 2 and 1 make 5 and are refused.
 */
const snapshot = record({
  bots: list(
    record({
      id,
      name: text(80),
      notifications: boolean,
      preview: short,
      updatedAt: nullable(timeText),
      avatarSeed: seed,
      avatarHue: nullable(hue),
      avatarUrl: nullable(text(2048)),
    }),
    100,
  ),
  activeTurns: list(record(place), 100),
  work: list(
    record({
      id,
      botId: id,
      turnId: nullable(id),
      status: oneOf(['starting', 'running', 'failed']),
      text: short,
      error: nullable(short),
    }),
    7,
  ),
  latestMessages: list(record({ botId: id, id, text: short, createdAt: timeText }), 100),
  attentionComplete: boolean,
  pendingPrompts: list(record({ requestId: waitingId, ...place, questions: list(runtimeQuestion, 32) }), 4),
  pendingApprovals: list(record({ ...approvalOf(short, short, 3), truncated: boolean }), 4),
  pendingBrowserTakeovers: list(takeover, 4),
  failedTurns: list(record({ botId: id, turnId: id }), 100),
});
/** At most four things wait for a person, of whatever kind. */
export const runtimeSnapshot = where(
  snapshot,
  ({ pendingPrompts, pendingApprovals, pendingBrowserTakeovers }) =>
    pendingPrompts.length + pendingApprovals.length + pendingBrowserTakeovers.length <= 4,
);
