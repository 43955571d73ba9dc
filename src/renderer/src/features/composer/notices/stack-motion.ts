/*
 * Watches a stack for notices that are added or removed and animates its height and bottom margin
 * from the last measure to the new one. Other changes only renew the measure.
 */
import { motionDuration, motionEasing, prefersReducedMotion } from '@tevu/ui/motion.ts';
import { onCleanup } from 'solid-js';

const isNotice = (node: Node): boolean => node instanceof Element && node.matches('.composer-notice');
/**
 * The computed style is live; copying its two values keeps the old measure for comparison.
 */
const heightOf = (stack: HTMLElement) => {
  const { height, marginBottom } = getComputedStyle(stack);
  return { height, marginBottom };
};

/** What stands above the stack glides as notices come and go, until the calling scope ends. */
export const moveWithNotices = (stack: HTMLElement): void => {
  let shown = heightOf(stack);
  let motion: Animation | undefined;
  const observer = new MutationObserver((changes) => {
    const isTouched = changes.some(({ addedNodes, removedNodes }) => [...addedNodes, ...removedNodes].some(isNotice));
    // A running animation would falsify the measure, so a notice's change cancels it first, and
    // any other change waits for a later measure.
    if (isTouched) motion?.cancel();
    else if (motion?.playState === 'running') return;
    const before = shown;
    shown = heightOf(stack);
    const hasMoved = before.height !== shown.height || before.marginBottom !== shown.marginBottom;
    if (!isTouched || !hasMoved || prefersReducedMotion()) return;
    motion = stack.animate(
      [
        { ...before, overflow: 'clip' },
        { ...shown, overflow: 'clip' },
      ],
      {
        duration: motionDuration('--tevu-duration-normal', 200),
        easing: motionEasing('--tevu-ease-out'),
      },
    );
  });
  observer.observe(stack, { childList: true, subtree: true });
  // Ends watching and motion together with the calling scope.
  onCleanup(() => {
    observer.disconnect();
    motion?.cancel();
  });
};
