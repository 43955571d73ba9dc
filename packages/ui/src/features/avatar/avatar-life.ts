import { prefersReducedMotion } from '../../motion.ts';
import type { SpriteLife } from './sprite-life.ts';

/**
 * The life of the faces: one observer, one timer and one set of listeners for the whole page. Nothing is animated here. Marks
 * come and go on the elements, and the stylesheet turns them into motion.
 */

/** So many faces move at once, those first whose agents matter most. */
const LIVE_LIMIT = 12;
/** Up to this width a face only blinks. */
const SMALL_AVATAR = 24;
const BLINK_SPACING_MS = 400;
const REST_FACTOR = 3;
const BLINK_MS = 130;
const SLOW_BLINK_MS = 320;
const DOUBLE_GAP_MS = 130;
const DOUBLE_BLINK_CHANCE = 0.15;
const THINK_TICK_MS = 600;
const SEND_SWELL_MS = 160;

const MOOD_RANK: Readonly<Record<string, number>> = {
  waiting: 0,
  working: 1,
  connecting: 1,
  responded: 2,
  idle: 3,
  failed: 4,
  queued: 4,
  asleep: 5,
};
const THINKING_MOODS = new Set(['working', 'connecting']);
const BLINKLESS_MOODS = new Set(['failed', 'asleep', 'queued']);
const RESTING_MOODS = new Set(['idle', 'responded', 'failed', 'asleep', 'queued']);
const GLANCING_MOODS = new Set(['idle', 'responded']);

/** When what comes next, in milliseconds of the page's clock. Absent: not due, or not on show. */
interface Moments {
  nextBlink: number;
  nextGlance: number;
  blinkEnd?: number | undefined;
  glanceEnd?: number | undefined;
  secondBlink?: number | undefined;
}

const registered = new Map<HTMLElement, () => SpriteLife>();
const visible = new Set<HTMLElement>();
const live = new Map<HTMLElement, Moments>();
let observer: IntersectionObserver | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;
let isChoiceDue = false;
let isPaused = false;
let lastBlink = Number.NEGATIVE_INFINITY;
let looking: HTMLElement | null = null;

const moodOf = (face: HTMLElement): string => face.dataset.mood ?? 'idle';
const isLarge = (face: HTMLElement): boolean => face.dataset.live === 'full';

/**
 * A period of the face, a little shorter or longer each time. Each movement has the whole window drawn twice, so while no agent
 * works the faces take turns, and somebody moves every quarter of a minute.
 */
const around = (seconds: number): number => {
  const isAtRest = [...visible].every((face) => RESTING_MOODS.has(moodOf(face)));
  const turns = isAtRest ? REST_FACTOR * Math.min(visible.size, LIVE_LIMIT) : 1;
  return seconds * 1000 * (0.75 + Math.random() / 2) * turns;
};

const clearMarks = (face: HTMLElement, ...marks: string[]): void => {
  for (const mark of marks) delete face.dataset[mark];
};
const clearMoments = (face: HTMLElement): void => clearMarks(face, 'blink', 'glance', 'scan', 'breath', 'tips');

const freshMoments = (face: HTMLElement): Moments => {
  const life = registered.get(face)!();
  const now = performance.now();
  return { nextBlink: now + around(life.blinkSeconds) * Math.random(), nextGlance: now + around(life.glanceSeconds) };
};

const blink = (face: HTMLElement, moments: Moments, now: number): void => {
  if (moments.blinkEnd !== undefined && now >= moments.blinkEnd) {
    moments.blinkEnd = undefined;
    clearMarks(face, 'blink');
  }
  if (BLINKLESS_MOODS.has(moodOf(face))) {
    moments.secondBlink = undefined;
    return;
  }
  const isSecond = moments.secondBlink !== undefined;
  const due = moments.secondBlink ?? moments.nextBlink;
  if (moments.blinkEnd !== undefined || now < due) return;
  if (!isSecond && now - lastBlink < BLINK_SPACING_MS) {
    moments.nextBlink = lastBlink + BLINK_SPACING_MS + Math.random() * 200;
    return;
  }
  const isSlow = moodOf(face) === 'waiting';
  lastBlink = now;
  face.dataset.blink = isSlow ? 'slow' : '';
  moments.blinkEnd = now + (isSlow ? SLOW_BLINK_MS : BLINK_MS);
  moments.secondBlink =
    !isSecond && !isSlow && Math.random() < DOUBLE_BLINK_CHANCE ? moments.blinkEnd + DOUBLE_GAP_MS : undefined;
  if (!isSecond) moments.nextBlink = now + around(registered.get(face)!().blinkSeconds);
};

const glance = (face: HTMLElement, moments: Moments, now: number): void => {
  const mayGlance = isLarge(face) && GLANCING_MOODS.has(moodOf(face));
  if (moments.glanceEnd !== undefined && (!mayGlance || now >= moments.glanceEnd)) {
    moments.glanceEnd = undefined;
    clearMarks(face, 'glance');
  }
  if (!mayGlance || moments.glanceEnd !== undefined || now < moments.nextGlance) return;
  const { glanceSeconds, glanceSide } = registered.get(face)!();
  face.dataset.glance = String(Math.random() < 0.7 ? glanceSide : -glanceSide);
  moments.glanceEnd = now + 500 + Math.random() * 400;
  moments.nextGlance = now + around(glanceSeconds);
};

/** All faces that think step together. Answers when the next step comes. */
const think = (face: HTMLElement, now: number): number | undefined => {
  if (!isLarge(face) || !THINKING_MOODS.has(moodOf(face))) {
    clearMarks(face, 'scan', 'breath', 'tips');
    return undefined;
  }
  const tick = Math.floor(now / THINK_TICK_MS);
  face.dataset.scan = ['-1', '0', '1', '0'][tick % 4];
  face.toggleAttribute('data-breath', Math.floor(tick / 3) % 2 === 1);
  face.toggleAttribute('data-tips', Math.floor(tick / 2) % 2 === 1);
  return (tick + 1) * THINK_TICK_MS;
};

const schedule = (): void => {
  clearTimeout(timer);
  if (isPaused) return;
  const now = performance.now();
  const wakeUps = [...live].flatMap(([face, moments]) => {
    blink(face, moments, now);
    glance(face, moments, now);
    const mood = moodOf(face);
    return [
      think(face, now),
      moments.blinkEnd,
      moments.glanceEnd,
      moments.secondBlink,
      BLINKLESS_MOODS.has(mood) ? undefined : moments.nextBlink,
      isLarge(face) && GLANCING_MOODS.has(mood) ? moments.nextGlance : undefined,
    ].filter((time) => time !== undefined);
  });
  // A timer counts whole milliseconds, and must not fire before the moment has come.
  if (wakeUps.length > 0) timer = setTimeout(schedule, Math.max(16, Math.ceil(Math.min(...wakeUps) - now) + 1));
};

const stopLooking = (): void => {
  if (looking) clearMarks(looking, 'look');
  looking = null;
};

const kill = (face: HTMLElement): void => {
  live.delete(face);
  clearMoments(face);
  clearMarks(face, 'live');
  if (looking === face) stopLooking();
};

const chooseLiveFaces = (): void => {
  isChoiceDue = false;
  const rank = (face: HTMLElement): number => MOOD_RANK[moodOf(face)] ?? 3;
  const chosen = new Set(
    prefersReducedMotion() ? [] : [...visible].sort((one, other) => rank(one) - rank(other)).slice(0, LIVE_LIMIT),
  );
  for (const face of live.keys()) if (!chosen.has(face)) kill(face);
  for (const face of chosen) {
    face.dataset.live = face.offsetWidth <= SMALL_AVATAR ? 'blink' : 'full';
    if (!live.has(face)) live.set(face, freshMoments(face));
  }
  schedule();
};

/** Chooses the faces that move anew, once at the end of the turn of the page. To be called when a mood has changed. */
export const refreshAvatarLife = (): void => {
  if (isChoiceDue) return;
  isChoiceDue = true;
  queueMicrotask(chooseLiveFaces);
};

const pause = (): void => {
  isPaused = true;
  document.documentElement.dataset.paPaused = '';
  stopLooking();
};
const resume = (): void => {
  isPaused = false;
  delete document.documentElement.dataset.paPaused;
  for (const face of live.keys()) {
    clearMoments(face);
    live.set(face, freshMoments(face));
  }
  schedule();
};

/** A face looks at the pointer that is on its row or button. */
const lookAtPointer = ({ target, clientX }: PointerEvent): void => {
  if (isPaused || !(target instanceof Element)) return;
  const row = target.closest('[role="row"], [role="option"], [role="button"], button, a, li');
  const face = row?.querySelector<HTMLElement>('.agent-avatar-pixel[data-live="full"]') ?? null;
  if (face !== looking) stopLooking();
  if (!face) return;
  looking = face;
  const { left, width } = face.getBoundingClientRect();
  face.dataset.look = clientX < left + width / 2 ? '-1' : '1';
};

/** The agent takes the message: its face swells as the ring of the Send button starts. */
const swellOnSend = ({ animationName }: AnimationEvent): void => {
  if (animationName !== 'composer-send-ring' || prefersReducedMotion()) return;
  const faces = document.querySelectorAll<HTMLElement>(
    '.conversation-header .agent-avatar-pixel, .agent-row-active .agent-avatar-pixel',
  );
  for (const face of faces) face.dataset.send = '';
  setTimeout(() => {
    for (const face of faces) clearMarks(face, 'send');
  }, SEND_SWELL_MS);
};

const observeFaces = (): IntersectionObserver => {
  addEventListener('blur', pause);
  addEventListener('focus', resume);
  if (!document.hasFocus()) pause();
  matchMedia('(prefers-reduced-motion: reduce)').addEventListener('change', refreshAvatarLife);
  document.addEventListener('pointermove', lookAtPointer, { passive: true });
  document.documentElement.addEventListener('pointerleave', stopLooking);
  document.addEventListener('animationstart', swellOnSend);
  return new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) {
      if (!(target instanceof HTMLElement)) continue;
      if (isIntersecting && registered.has(target)) visible.add(target);
      else visible.delete(target);
    }
    refreshAvatarLife();
  });
};

/** Lets a face live while it is on the screen. Answers what ends that. */
export const watchAvatarLife = (face: HTMLElement, life: () => SpriteLife): (() => void) => {
  observer ??= observeFaces();
  registered.set(face, life);
  observer.observe(face);
  return () => {
    observer?.unobserve(face);
    registered.delete(face);
    visible.delete(face);
    kill(face);
    refreshAvatarLife();
  };
};
