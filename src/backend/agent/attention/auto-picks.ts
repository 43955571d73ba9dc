import type { QuestionAutoPickPreference } from '@tevu/contracts/preferences';
import type { AgentPromptQuestion, PromptAnswers, QuestionAutoPick } from '@tevu/contracts/prompts';
import { createTevuLogger } from '../../core/logger.ts';
import { type AutoPickClock, systemClock } from './auto-pick-clock.ts';
import { type AutoPickChoices, questionAutoPickChoices } from './auto-pick-rules.ts';
import { InactiveAttentionRequest } from './failures.ts';

const logger = createTevuLogger('question-auto-pick');

const MINUTE_MS = 60_000;
export const QUESTION_AUTO_PICK_RETRY_MS = 30_000;
/** Timers stand still while the computer sleeps, so the clock is read this often at least. */
const LOOK_AGAIN_MS = 10_000;
/** People see the time of day at which the answer is picked; it moves when the clock is set. */
const VISIBLE_SHIFT_MS = 1000;

interface Countdown {
  deadlineAt: number;
  /** The time of day that people see. */
  shownAt: number;
  readonly minutes: QuestionAutoPick['minutes'];
  readonly choices: AutoPickChoices;
}

export interface AutoPickPorts {
  readonly setting: () => QuestionAutoPickPreference;
  readonly clock?: AutoPickClock;
  /** Null: the question has no countdown any more. */
  readonly show: (requestId: string, view: QuestionAutoPick | null) => void;
  /** Throws when the answer could not be given. */
  readonly answer: (requestId: string, answers: PromptAnswers, done: QuestionAutoPick) => void;
}

/** Answers harmless questions with what the agent recommends, when nobody does in time. */
export class QuestionAutoPicks {
  readonly #ports: AutoPickPorts;
  readonly #clock: AutoPickClock;
  readonly #countdowns = new Map<string, Countdown>();
  #timer: NodeJS.Timeout | undefined;

  constructor(ports: AutoPickPorts) {
    this.#ports = ports;
    this.#clock = ports.clock ?? systemClock;
  }

  /** The view of the new countdown, or null for a question that only a person answers. */
  start(requestId: string, questions: readonly AgentPromptQuestion[]): QuestionAutoPick | null {
    const { enabled, minutes } = this.#ports.setting();
    const choices = enabled ? questionAutoPickChoices(questions) : null;
    if (choices === null) return null;
    const countdown: Countdown = { deadlineAt: this.#clock.now() + minutes * MINUTE_MS, shownAt: 0, minutes, choices };
    this.#countdowns.set(requestId, countdown);
    this.#schedule();
    return this.#view(countdown);
  }

  view(requestId: string): QuestionAutoPick | null {
    const countdown = this.#countdowns.get(requestId);
    return countdown === undefined ? null : this.#view(countdown);
  }

  stop(requestId: string): void {
    if (this.#countdowns.delete(requestId)) this.#schedule();
  }

  /** The person wants to think: the countdown begins anew. */
  defer(requestId: string): void {
    this.check();
    const countdown = this.#countdowns.get(requestId);
    if (countdown === undefined || countdown.deadlineAt <= this.#clock.now()) throw new InactiveAttentionRequest();
    countdown.deadlineAt = this.#clock.now() + countdown.minutes * MINUTE_MS;
    this.#ports.show(requestId, this.#view(countdown));
    this.#schedule();
  }

  check(): void {
    const now = this.#clock.now();
    const { enabled } = this.#ports.setting();
    for (const [requestId, countdown] of [...this.#countdowns]) {
      if (!enabled) {
        this.#countdowns.delete(requestId);
        this.#ports.show(requestId, null);
      } else if (now >= countdown.deadlineAt) this.#answer(requestId, countdown);
      else if (Math.abs(this.#wallDeadline(countdown) - countdown.shownAt) > VISIBLE_SHIFT_MS) {
        this.#ports.show(requestId, this.#view(countdown));
      }
    }
    this.#schedule();
  }

  dispose(): void {
    clearTimeout(this.#timer);
    this.#countdowns.clear();
  }

  #answer(requestId: string, countdown: Countdown): void {
    const { minutes, choices } = countdown;
    const answers = Object.fromEntries(choices.map(({ questionId, label }) => [questionId, [label]]));
    try {
      this.#ports.answer(requestId, answers, { state: 'done', minutes, choices });
    } catch (failure) {
      logger.warn('Unable to answer a question automatically.', failure);
      countdown.deadlineAt = this.#clock.now() + QUESTION_AUTO_PICK_RETRY_MS;
    }
  }

  #wallDeadline({ deadlineAt }: Countdown): number {
    return this.#clock.wallNow() + Math.ceil(Math.max(0, deadlineAt - this.#clock.now()));
  }

  #view(countdown: Countdown): QuestionAutoPick {
    countdown.shownAt = this.#wallDeadline(countdown);
    const { minutes, choices, shownAt } = countdown;
    return { state: 'counting', at: new Date(shownAt).toISOString(), minutes, choices };
  }

  #schedule(): void {
    clearTimeout(this.#timer);
    const deadlines = Array.from(this.#countdowns.values(), ({ deadlineAt }) => deadlineAt);
    if (deadlines.length === 0) return;
    const remaining = Math.min(...deadlines) - this.#clock.now();
    this.#timer = setTimeout(() => this.check(), Math.min(LOOK_AGAIN_MS, Math.max(0, Math.ceil(remaining)))).unref();
  }
}
