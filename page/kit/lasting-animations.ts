import { inStep } from './in-step.ts';

/** How long an endless animation stays smooth. Most waits are shorter. */
const SMOOTH_MS = 3000;
const STEP_MS = 500;
/** Fast animations are slowed down to this many steps a round, so that none of them jumps. */
const STEPS_A_ROUND = 12;

/**
 * Moves endless animations that have run for a while in two steps a second. For smooth ones the browser
 * draws the window sixty times a second, and an agent can be at work for hours.
 */
export function calmLastingAnimations(): void {
  let stop: (() => void) | undefined;

  function step(): void {
    const endless = document.getAnimations().filter(isEndless);
    if (endless.length === 0) {
      stop?.();
      stop = undefined;
    }
    for (const animation of endless) {
      const time = Number(animation.currentTime);
      if (time < SMOOTH_MS) continue;
      const round = Number(animation.effect?.getComputedTiming().duration);
      animation.pause();
      animation.currentTime = time + Math.min(STEP_MS, round / STEPS_A_ROUND);
    }
  }

  document.addEventListener('animationstart', () => {
    stop ??= inStep(STEP_MS, step);
  });
}

function isEndless({ effect }: Animation): boolean {
  return effect?.getComputedTiming().iterations === Number.POSITIVE_INFINITY;
}
