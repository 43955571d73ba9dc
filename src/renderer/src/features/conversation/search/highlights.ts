import './highlights.css';

/** Marks words on the page without touching its elements. One mark serves all chats that stand side by side. */
const createMark = (name: string, priority: number) => {
  const highlight = new Highlight();
  highlight.priority = priority;
  CSS.highlights.set(name, highlight);
  /** Of one owner: replaces what it has marked before. */
  return () => {
    let own: readonly Range[] = [];
    return (ranges: readonly Range[]): void => {
      for (const range of own) highlight.delete(range);
      own = ranges;
      for (const range of own) highlight.add(range);
    };
  };
};

export const createMatchMark = createMark('tevu-chat-search', 1);
export const createCurrentMark = createMark('tevu-chat-search-current', 2);
export const createQuoteMark = createMark('tevu-chat-quote', 1);
