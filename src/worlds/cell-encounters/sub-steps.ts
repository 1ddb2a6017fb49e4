/** s. A longer step is cut short, so that a stalled page does not run a whole attack at once. */
const LONGEST_STEP = 0.25;
const LONGEST_SUB_STEP = 1 / 30;
const NOTHING_LEFT = 1e-6;

/** Runs `dt` as sub-steps, the last one shorter; nothing for a `dt` that is no positive number. Keep `subStep` bound. */
export function runSubSteps(dt: number, subStep: (dt: number) => void): void {
  if (!Number.isFinite(dt)) return;
  for (let left = Math.min(dt, LONGEST_STEP); left >= NOTHING_LEFT; left -= LONGEST_SUB_STEP) {
    subStep(Math.min(left, LONGEST_SUB_STEP));
  }
}
