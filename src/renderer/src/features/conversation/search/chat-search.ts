import type { MessageList } from '@tevu/ui/features/message-list/create-message-list.ts';
import { createEffect, createMemo, createSignal, on, onCleanup } from 'solid-js';
import { createScopeGuard } from '../../../scope-guard.ts';
import type { AgentMessage } from '../model/agent-message.ts';
import { plainRecord } from '../model/stored-record.ts';
import type { ChatSource } from '../timeline/chat-source.ts';
import type { ChatJumps } from '../timeline/jumps/chat-jumps.ts';
import { centreOf, drawnMatch, drawnMatches, forgetAll, forgetChanged } from './drawn-matches.ts';
import { createCurrentMark, createMatchMark } from './highlights.ts';
import { lowercase, occurrences, searchPattern } from './text-search.ts';

/** The host is asked when the person has stopped typing for so long. */
const TYPING_MS = 200;
/** Words that grow are looked through again at most so often. */
const REPAINT_MS = 150;
/** Marked already when they come into view. */
const BEYOND = 600;

interface ChatSearchInput {
  readonly source: ChatSource;
  readonly list: MessageList<AgentMessage>;
  readonly jumps: ChatJumps;
}
/** A message, and how often it says what is looked for. */
interface Found {
  readonly id: string;
  readonly createdAt: string;
  readonly count: number;
}
interface Position {
  readonly id: string;
  /** Which of the places in the message. */
  readonly index: number;
  readonly isLast: boolean;
}
const drawnIndex = ({ index, isLast }: Position): number => (isLast ? Number.POSITIVE_INFINITY : index);

/** The search in one chat: what is loaded, and what its host has of earlier times. */
export const createChatSearch = ({ source, list, jumps }: ChatSearchInput) => {
  const { chat } = source;
  const isCurrent = createScopeGuard();
  const [isOpen, setOpen] = createSignal(false);
  const [query, setQuery] = createSignal('');
  const [stored, setStored] = createSignal<readonly AgentMessage[]>([]);
  const [isSearching, setSearching] = createSignal(false);
  const [position, setPosition] = createSignal<Position | null>(null);
  const pattern = createMemo(() => (isOpen() ? searchPattern(query()) : null));

  createEffect(
    on(pattern, (wanted) => {
      setStored([]);
      setSearching(wanted !== null);
      if (wanted === null) return;
      let isWanted = true;
      const timer = setTimeout(async () => {
        const answer = await source.search(wanted).catch(() => null);
        if (!isWanted || !isCurrent()) return;
        setStored(answer?.messages ?? []);
        setSearching(false);
      }, TYPING_MS);
      onCleanup(() => {
        isWanted = false;
        clearTimeout(timer);
      });
    }),
  );

  /** Oldest first. */
  const found = createMemo((): readonly Found[] => {
    const wanted = pattern();
    if (wanted === null) return [];
    const messages = new Map<string, AgentMessage>();
    for (const message of [...stored(), ...chat.messages.map(plainRecord)]) messages.set(message.id, message);
    return [...messages.values()]
      .filter(({ kind }) => kind === 'text')
      .map(({ id, createdAt, body }) => ({
        id,
        createdAt,
        count: occurrences(lowercase(body.replace(/\s+/g, ' ')).text, wanted).length,
      }))
      .filter(({ count }) => count > 0)
      .sort((one, other) => (one.createdAt < other.createdAt ? -1 : 1));
  });
  const total = createMemo(() => found().reduce((sum, { count }) => sum + count, 0));
  /** Counted from the newest one, which comes first. */
  const place = createMemo(() => {
    const now = position();
    const at = found().findIndex(({ id }) => id === now?.id);
    if (!now || at === -1) return 0;
    const newer = found()
      .slice(at + 1)
      .reduce((sum, { count }) => sum + count, 0);
    return newer + Math.max(1, found()[at]!.count - now.index);
  });

  // The marks.
  const markMatches = createMatchMark();
  const markCurrent = createCurrentMark();
  let drawn: HTMLElement | null = null;
  /** Only what can be seen: an answer may be a hundred screens high. */
  const paint = (): void => {
    const wanted = pattern();
    if (wanted === null || !drawn) {
      markMatches([]);
      markCurrent([]);
      return;
    }
    const view = drawn.getBoundingClientRect();
    const isSeen = (element: Element): boolean => {
      const { top, bottom } = element.getBoundingClientRect();
      return bottom > view.top - BEYOND && top < view.bottom + BEYOND;
    };
    const now = position();
    const rows = [...drawn.querySelectorAll<HTMLElement>('[data-chat-search-message]')].filter(isSeen);
    markMatches(rows.flatMap((row) => drawnMatches(row, wanted, isSeen)));
    const row = rows.find(({ dataset }) => dataset.chatSearchMessage === now?.id);
    const current = row && now ? drawnMatch(row, wanted, drawnIndex(now)) : undefined;
    markCurrent(current ? [current] : []);
  };
  let timer: number | undefined;
  const paintSoon = (): void => {
    timer ??= window.setTimeout(() => {
      timer = undefined;
      paint();
    }, REPAINT_MS);
  };
  createEffect(() => {
    if (!isOpen() || !drawn) return;
    forgetAll();
    const watch = new MutationObserver((changes) => {
      forgetChanged(changes);
      paintSoon();
    });
    watch.observe(drawn, { childList: true, characterData: true, subtree: true });
    drawn.addEventListener('scroll', paintSoon, { capture: true, passive: true });
    onCleanup(() => {
      watch.disconnect();
      drawn?.removeEventListener('scroll', paintSoon, { capture: true });
    });
  });
  createEffect(on([pattern, position], paint));
  onCleanup(() => {
    clearTimeout(timer);
    markMatches([]);
    markCurrent([]);
  });

  let moves = 0;
  /** To a place in a message; the last one for an index beyond it. */
  const show = async (message: Found, index: number): Promise<void> => {
    moves += 1;
    const move = moves;
    const last = message.count - 1;
    const next = { id: message.id, index: Math.min(index, last), isLast: index >= last };
    setPosition(next);
    const row = await jumps.find(message.id).catch(() => null);
    if (!row || move !== moves || !isCurrent()) return;
    const range = drawnMatch(row, pattern() ?? '', drawnIndex(next));
    list.show(row, range && centreOf(range));
    paint();
  };
  /** -1: to the place before, which is older. */
  const move = (step: -1 | 1): void => {
    const messages = found();
    if (messages.length === 0) return;
    const now = position();
    const at = messages.findIndex(({ id }) => id === now?.id);
    const message = messages[at];
    if (!message || !now) return void show(messages.at(-1)!, Number.POSITIVE_INFINITY);
    const index = now.index + step;
    if (index >= 0 && index < message.count) return void show(message, index);
    // Round and round.
    const next = messages.at((at + step) % messages.length)!;
    void show(next, step === 1 ? 0 : Number.POSITIVE_INFINITY);
  };
  // The newest place shows as soon as it is known.
  createEffect(
    on([pattern, isSearching], ([wanted, searching]) => {
      if (wanted === null) setPosition(null);
      else if (!searching && !found().some(({ id }) => id === position()?.id)) {
        setPosition(null);
        move(-1);
      }
    }),
  );

  const [focusRequest, setFocusRequest] = createSignal(0);
  return {
    isOpen,
    /** Grows whenever the field is to take the focus. */
    focusRequest,
    open: (): void => {
      setOpen(true);
      setFocusRequest((count) => count + 1);
    },
    close: (): void => {
      setOpen(false);
      setPosition(null);
    },
    query,
    setQuery,
    isSearching,
    total,
    /** Of the shown place, from 1; 0 when none is shown. */
    place,
    move,
    /** Takes the element in which the messages are drawn. */
    bind: (element: HTMLElement): void => {
      drawn = element;
    },
  };
};
export type ChatSearch = ReturnType<typeof createChatSearch>;
