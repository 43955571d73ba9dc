// Run by a test, which kills it: rearranges a sidebar without end and prints each revision when it counts as stored.
import { writeSync } from 'node:fs';
import { runCauseEffect } from '../../../core/effect-boundary.ts';
import { SidebarLayoutStore } from '../sidebar-layout-store.ts';

const [path = ''] = process.argv.slice(2);
const chatIds = Array.from({ length: 100 }, (_, index) => `chat-${index}`);
const layouts = new SidebarLayoutStore(path, chatIds);
for (let number = 0; ; number += 1) {
  const one = <T>(values: readonly T[], far = 7): T | undefined => values[(number * far) % values.length];
  const { sections } = layouts.snapshot;
  const sectionId = one(sections)?.id;
  const agentId = one(chatIds) ?? '';
  const isFull = sections.length > 20;
  const layout = await runCauseEffect(
    number % 5 === 0 || sectionId === undefined
      ? layouts.mutate(
          isFull && sectionId ? { type: 'delete', sectionId } : { type: 'create', name: `Section ${Date.now()}-${number}` },
          chatIds,
        )
      : layouts.mutate({ type: 'move-agent', agentId, sectionId, beforeAgentId: one(chatIds, 31) ?? null }, chatIds),
  );
  writeSync(1, `${layout.revision}\n`);
}
