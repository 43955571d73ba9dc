/*
 * Draws a rail of marks beside the chat, each at its share of the chat's height. The marks are
 * measured when the pointer enters the rail, not while the chat changes, so they are a snapshot
 * until the next entry. Measuring pairs the timeline rows with their heights by index and leaves
 * the placing to railSections. A click scrolls to the row whose key the mark carries.
 */
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, For, Show } from 'solid-js';
import { messagePreview } from '../../../composer/queue/shown-deliveries.ts';
import { useAgents } from '../../../workspace/agents-context.tsx';
import { plainRecord } from '../../model/stored-record.ts';
import { useChatView } from '../chat-view.ts';
import './chat-scroll-rail.css';
import { type RailSection, railSections } from './sections.ts';

const LABEL = 90;
const MARK_GAP = 7;
/** Clear of the fade under the header. */
const TOP = 24;

/**
 * At the edge of the chat, for the pointer alone: a mark for each thing that the person said, and one for what is not loaded. Who
 * has no pointer finds the same with the search, and from message to message.
 */
export const ChatScrollRail = () => {
  const { t, format } = useText();
  const { agentOf } = useAgents();
  const { chat, timeline, list } = useChatView();
  const [sections, setSections] = createSignal<readonly RailSection[]>([]);
  let rail!: HTMLDivElement;

  const measure = (): void => {
    const heights = list.heightsOfRows();
    const nameOf = (kind: string, id: string) => (kind === 'agent' ? agentOf(id)?.name : undefined);
    const rows = timeline.rows().map((row, index) => {
      const { author, senderMember, kind, body } = plainRecord(row);
      const isQuestion = author === 'you' && !senderMember && kind === 'text' && body.trim() !== '';
      // Cut once before the preview, so that a very long text is not worked through whole, and
      // again to the length of a label.
      const question = isQuestion
        ? messagePreview({ text: body.slice(0, 640), attachments: [] }, nameOf, '').slice(0, LABEL)
        : null;
      return { key: timeline.rowKey(row), height: heights[index] ?? 0, question };
    });
    const { olderCount = 0, oldestAt } = chat.page;
    // A missing date gives NaN here, which chooses the label without a date.
    const since = Date.parse(oldestAt ?? '');
    const label = Number.isNaN(since)
      ? t('chat.scrollRail.earlier')
      : t('chat.scrollRail.earlierSince', { date: format.date(since, { month: 'short', day: 'numeric' }) });
    const unloaded = chat.page.hasOlder && olderCount > 0 && rows.length > 0 ? { count: olderCount, label } : null;
    // The gap is a part of the rail's height: 7 pixels on a rail of 700 give 0.01. The lower bound
    // of 1 keeps a rail without height from dividing by zero.
    setSections(railSections({ rows, unloaded, gap: MARK_GAP / Math.max(1, rail.clientHeight) }));
  };
  const jump = ({ key }: RailSection): void => {
    // The mark for unloaded messages has no key and leads to the first loaded row. It is made only
    // when measuring found at least one row.
    const rowKey = key ?? timeline.rowKey(timeline.rows()[0]!);
    const row = list.elementOf(rowKey);
    if (row) list.show(row, () => TOP, true);
  };

  return (
    <div ref={rail} class="chat-scroll-rail" aria-hidden="true" onPointerEnter={measure}>
      <For each={sections()}>
        {(section) => (
          <button
            type="button"
            tabIndex={-1}
            class="chat-scroll-mark"
            data-unloaded={section.key === null ? '' : undefined}
            style={{ top: `${section.start * 100}%` }}
            onClick={() => jump(section)}
          >
            <Show when={section.label}>
              <span>{section.label}</span>
            </Show>
          </button>
        )}
      </For>
    </div>
  );
};
