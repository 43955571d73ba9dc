// Run by a test, which kills it: sends numbered messages from the given number on and works off every second one. Each line
// on its output is a promise: "sent 7" that message 7 is taken, "done 7" that it must not start again.
import { writeSync } from 'node:fs';
import { Effect } from 'effect';
import { TevuDatabase } from '../../database/tevu-database.ts';
import { createMailboxStore } from '../mailbox-store.ts';
import { silentHooks } from './silent-hooks.ts';

const [userDataPath = '', first = '0'] = process.argv.slice(2);
const files = { initialize: () => Effect.void, prepareDrafts: () => Effect.succeed([]), removeFile: () => Effect.void };
const mailbox = createMailboxStore({ database: new TevuDatabase({ userDataPath }), files, hooks: silentHooks });
await Effect.runPromise(mailbox.initialize());

for (let number = Number(first); ; number += 1) {
  const { deliveries } = mailbox.enqueueNow({
    sender: { kind: 'user' },
    recipientAgentIds: ['ann'],
    text: `${number}`,
    idempotencyKey: `user-send:${number}`,
  });
  writeSync(1, `sent ${number}\n`);
  const [delivery] = deliveries;
  if (number % 2 === 0 || delivery?.status !== 'queued') continue;
  mailbox.markStarting([delivery.id]);
  mailbox.markRunning(delivery.id, `turn-${number}`);
  mailbox.settleDeliveries([delivery.id], 'completed');
  writeSync(1, `done ${number}\n`);
}
