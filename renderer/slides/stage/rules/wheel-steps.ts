/**
 * Converts the events of a wheel to steps: one for each notch, or one for each gesture on a touchpad or with a freely
 * spinning wheel.
 */

const GESTURE_GAP_MS = 200;
const SETTLE_MS = 250;
/** How much faster the deltas have to become to be a new flick, rather than the end of the last one. */
const SURGE_FACTOR = 2;
const BURST_INTERVAL_MS = 30;
const STEP_SIZE = 50;

export function createWheelStepFilter(): { feed(delta: number, time: number): number } {
  let mode: "accum" | "notch" | "swallow" = "accum";
  let [sum, bursts, lastSign, lastRate, previousRate] = [0, 0, 0, 0, 0];
  let [lastEventAt, lastStepAt] = [-Infinity, -Infinity];

  function enter(next: typeof mode): void {
    [mode, sum, bursts] = [next, 0, 0];
  }

  function feed(delta: number, time: number): number {
    if (delta === 0) return 0;
    const [sign, gap] = [Math.sign(delta), time - lastEventAt];
    const rate = Math.abs(delta) / Math.max(gap, 1);
    const recentRate = Math.max(lastRate, previousRate);
    const isFlick = time - lastStepAt > SETTLE_MS && recentRate > 0 && rate >= recentRate * SURGE_FACTOR;
    if (gap > GESTURE_GAP_MS || sign !== lastSign || (mode === "swallow" && isFlick)) enter("accum");
    [lastEventAt, lastSign, previousRate, lastRate] = [time, sign, lastRate, rate];
    if (mode === "swallow") return 0;

    const step = (next: typeof mode) => {
      enter(next);
      lastStepAt = time;
      return sign;
    };
    const isFast = gap < BURST_INTERVAL_MS;
    if (!isFast && Math.abs(delta) >= STEP_SIZE && bursts <= 1) return step("notch");
    if (isFast) bursts++;
    if (mode === "notch") {
      if (bursts >= 2) mode = "swallow";
      return 0;
    }
    sum += delta;
    return Math.abs(sum) >= STEP_SIZE ? step("swallow") : 0;
  }

  return { feed };
}
