/**
 * Work that must not hold up a frame. A long answer may bring hundreds of formulas at once: the first are drawn at once, the
 * others in the frames that follow.
 */
const budget = 10;

let spent = 0;
let isCounting = false;
const waiting: (() => void)[] = [];

/** From here to the next frame, time is counted. */
const count = (): void => {
  if (!isCounting) requestAnimationFrame(nextFrame);
  isCounting = true;
};

const nextFrame = (): void => {
  spent = 0;
  isCounting = false;
  while (waiting.length > 0 && spent < budget) run(waiting.shift() ?? (() => {}));
};

const run = (work: () => void): void => {
  count();
  const start = performance.now();
  work();
  spent += performance.now() - start;
};

/** Runs the work in its turn, in one of the frames that follow. Answers what takes it back. */
export const inLaterFrame = (work: () => void): (() => void) => {
  count();
  waiting.push(work);
  return () => {
    const place = waiting.indexOf(work);
    if (place >= 0) waiting.splice(place, 1);
  };
};

/** Runs the work now when this frame has time left, else in its turn. */
export const withinFrame = (work: () => void): (() => void) => {
  if (spent >= budget || waiting.length > 0) return inLaterFrame(work);
  run(work);
  return () => {};
};
