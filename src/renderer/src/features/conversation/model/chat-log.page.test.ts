/*
 * Plays random stories of host activity, deliveries and page requests against a real ChatLog, and
 * checks that it ends with the messages of the scripted host. Events and pages wait in separate
 * queues, so they can overtake each other. After each step no shown text may have become shorter;
 * at the end all that is still on its way is delivered and older pages are loaded before the two
 * lists are compared.
 */
import { joinChanges } from '@tevu/contracts/conversation-changes';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import * as fc from 'fast-check';
import { expect, it } from 'vitest';
import { type ChatEvent, ChatLog } from './chat-log.ts';
import { ScriptedHost } from './testing/scripted-host.ts';

/** What can happen, in any order: at the host, on the way, and in the window. */
const STEPS = {
  startTurn: 3,
  answer: 3,
  think: 1,
  grow: 8,
  takeBack: 1,
  endTurn: 2,
  react: 1,
  move: 1,
  hear: 10,
  wait: 6,
  askLatest: 2,
  askOlder: 2,
  askAround: 1,
  loseTrack: 1,
  trim: 1,
  read: 4,
  receive: 4,
} as const;
type Step = keyof typeof STEPS;
/**
 * Each step comes with a number from 0 to 40, which only `react` and `askAround` use. The weights
 * add up to 51, so about 10 of 51 steps are `hear`.
 */
const steps = fc.array(
  fc.tuple(
    fc.oneof(...Object.entries(STEPS).map(([step, weight]) => ({ arbitrary: fc.constant(step as Step), weight }))),
    fc.nat(40),
  ),
  { maxLength: 120, size: 'max' },
);

/** A window whose pages and events travel on two roads, each in its own time. */
class Window {
  readonly log = new ChatLog();
  readonly #host: ScriptedHost;
  readonly #events: ChatEvent[] = [];
  /** Asked for, then read by the host, then received. */
  readonly #asked: (() => () => void)[] = [];
  readonly #answers: (() => void)[] = [];
  #texts = new Map<string, string>();

  constructor(host: ScriptedHost) {
    this.#host = host;
    // The listener that was there before still gets each event; the window's own copy waits in the
    // queue until `hear`.
    const others = host.tell;
    host.tell = (event) => {
      others(event);
      this.#events.push(event);
    };
  }
  /** The window is busy, so two events that wait for it become one. */
  wait(): void {
    const [first, second, ...others] = this.#events;
    if (first?.type !== 'changes' || second?.type !== 'changes') return;
    this.#events.splice(
      0,
      Number.POSITIVE_INFINITY,
      { ...first, changes: joinChanges(first.changes, second.changes) },
      ...others,
    );
  }
  hear(): void {
    const event = this.#events.shift();
    if (event) this.log.applyEvent(event);
  }
  askLatest(): void {
    // Begun when the page is asked for, not when the host reads it: the log keeps the events from
    // here on and replays them over the page.
    const read = this.log.beginRead();
    this.#asked.push(() => {
      const page = this.#host.page();
      return () => {
        this.log.applyLatestPage(page, read);
        this.log.showNewest();
        this.log.endRead(read);
      };
    });
  }
  askOlder(): void {
    const { log } = this;
    const { history } = log;
    const { olderCursor: cursor } = history;
    if (cursor === null) return;
    const read = log.beginRead();
    this.#asked.push(() => {
      const page = this.#host.page({ type: 'before', cursor });
      return () => {
        // `history` is another object once the shown stretch begins elsewhere, and then this page
        // no longer fits above it. The read must end even so, or the log would go on keeping
        // events.
        if (log.history === history) log.applyOlderPage(page, read);
        log.endRead(read);
      };
    });
  }
  askAround(place: number): void {
    const messageId = this.#host.messages[place % this.#host.messages.length]?.id ?? '';
    const read = this.log.beginRead();
    this.#asked.push(() => {
      const page = this.#host.page({ type: 'around', messageId });
      return () => {
        // The message may have gone between the asking and the host's reading.
        if (page.messages.some(({ id }) => id === messageId)) this.log.applyPageAround(page, read);
        this.log.endRead(read);
      };
    });
  }
  /** The connection was away. */
  loseTrack(): void {
    // Pages already asked for still arrive, but the log has forgotten their reads and ignores
    // them.
    this.#events.splice(0);
    this.log.loseTrack();
  }
  trim(): void {
    this.log.trim();
  }
  /** Words that a person has read never disappear from a message. */
  expectNothingTakenBack(): void {
    const texts = new Map(this.log.messages.map(({ id, text }) => [id, text]));
    for (const [id, text] of texts) {
      if (text.length < (this.#texts.get(id)?.length ?? 0)) throw new Error(`Words of ${id} have gone again.`);
    }
    this.#texts = texts;
  }
  read(): void {
    const next = this.#asked.shift();
    if (next) this.#answers.push(next());
  }
  receive(): void {
    this.#answers.shift()?.();
  }
  /** Lets everything arrive, then goes back to the beginning of the chat. */
  settle(): readonly ConversationMessage[] {
    while (this.#events.length + this.#asked.length + this.#answers.length > 0) {
      this.hear();
      this.read();
      this.receive();
    }
    const settled = () => {
      this.read();
      this.receive();
    };
    if (!this.log.isLoaded || this.log.isWindowed) {
      this.askLatest();
      settled();
    }
    // The limit of 200 pages makes a history that never ends fail the comparison instead of
    // looping forever.
    for (let page = 0; this.log.history.hasOlder && page < 200; page += 1) {
      this.askOlder();
      settled();
    }
    return this.log.messages;
  }
}

it('comes to the chat that the host has, in whatever order pages, snapshots and deltas arrive', async () => {
  await fc.assert(
    fc.property(steps, fc.nat(30), fc.boolean(), (story, old, isJoined) => {
      const host = new ScriptedHost('ann', { isJoined });
      host.remember(old);
      const window = new Window(host);
      for (const [step, place] of story) {
        // Steps that need an argument or a host method of another name come first; the rest run by
        // their own name, on the host if it has such a member, else on the window.
        if (step === 'answer') host.say();
        else if (step === 'think') host.say('commentary');
        else if (step === 'react') host.react(place);
        else if (step === 'askAround') window.askAround(place);
        else if (step in host) host[step as 'grow']();
        else window[step as 'hear']();
        window.expectNothingTakenBack();
      }
      expect(window.settle()).toEqual(host.messages);
    }),
    { numRuns: 1000 },
  );
});
