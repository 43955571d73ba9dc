// Run by a test, which kills it: writes numbered messages with their deliveries, and prints the number of each when it counts
// as taken. Every third command fails halfway in one of its parts, which must leave nothing.
import { writeSync } from 'node:fs';
import { runCauseEffect } from '../../core/effect-boundary.ts';
import { TevuDatabase } from '../tevu-database.ts';

const [userDataPath = '', first = '0'] = process.argv.slice(2);
const database = new TevuDatabase({ userDataPath });
await runCauseEffect(database.initialize());

const event = (aggregateType: string, number: number) => ({
  aggregateType,
  aggregateId: aggregateType,
  eventType: `${aggregateType}.changed`,
  payload: { number, text: 'x'.repeat(200) },
});

const send = (number: number, isBroken = false): void => {
  const id = isBroken ? `broken-${number}` : String(number);
  database.dispatch(`message:${id}`, [event('thread', number)], (connection, [sequence = 0]) => {
    connection.run(
      `INSERT INTO projection_mailbox_messages (message_id, sender_kind, text, created_at, message_json, last_event_sequence)
       VALUES (?, 'user', '', '', '{}', ?)`,
      id,
      sequence,
    );
    if (isBroken) throw new Error('broken');
    database.dispatch(`delivery:${id}`, [event('mailbox', number)], (_, [deliverySequence = 0]) => {
      connection.run(
        `INSERT INTO projection_deliveries
           (delivery_id, message_id, recipient_agent_id, status, created_at, delivery_json, last_event_sequence)
         VALUES (?, ?, 'agent', 'queued', '', '{}', ?)`,
        id,
        id,
        deliverySequence,
      );
    });
  });
};

for (let number = Number(first); ; number += 1) {
  database.transaction(() => {
    if (number % 3 === 0) {
      try {
        send(number, true);
      } catch {
        // Its rows are gone; the rest of this transaction stays.
      }
    }
    send(number);
  });
  writeSync(1, `${number}\n`);
}
