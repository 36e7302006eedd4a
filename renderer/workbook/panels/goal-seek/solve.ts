/** The input for which a function of one number comes to a wanted value. */

const MAX_TRIES = 100;
/** The largest difference from the goal that counts as a solution. It is the usual default of spreadsheets. */
const NEAR_ENOUGH = 0.001;
/** The relative precision that the search aims for, so that round solutions come out round. */
const NEAR = 1e-9;
/** The relative difference that is accepted where the formula rounds and so steps over the goal. */
const ONE_STEP = 0.001;

interface Point {
  readonly x: number;
  /** The difference between the result and the goal. */
  readonly off: number;
}

const isNearer = (a: Point, b: Point) => Math.abs(a.off) < Math.abs(b.off);

interface Solution {
  readonly x: number;
  /** The result for this input, which is the nearest to the goal that was found. */
  readonly value: number;
}

/**
 * Searches for a solution, and returns undefined when it finds none. `valueAt` gives NaN where the result is no number.
 */
export async function solveFor(
  goal: number,
  start: number,
  valueAt: (x: number) => Promise<number>,
): Promise<Solution | undefined> {
  const near = NEAR * Math.max(1, Math.abs(goal));
  const pointAt = async (x: number): Promise<Point> => ({ x, off: (await valueAt(x)) - goal });
  let before = await pointAt(start);
  if (Number.isNaN(before.off)) return undefined;
  let best = before;
  /** The nearest points on either side of the goal, once there are such. */
  const sides: { below?: Point; above?: Point } = {};
  const note = (point: Point) => {
    if (isNearer(point, best)) best = point;
    const side = point.off < 0 ? "below" : "above";
    if (!(sides[side] && isNearer(sides[side], point))) sides[side] = point;
  };
  note(before);
  let step = Math.max(Math.abs(start) * 0.01, 0.01);
  let next = start + step;
  for (let tries = 1; tries < MAX_TRIES && Math.abs(best.off) > near; tries++) {
    const point = await pointAt(next);
    if (Number.isNaN(point.off)) {
      // The formula has no value at this point. Halfway back to the best one it may have one.
      next = (next + best.x) / 2;
      continue;
    }
    const slope = (point.off - before.off) / (point.x - before.x);
    note(point);
    before = point;
    const straight = point.x - point.off / slope;
    const { below, above } = sides;
    if (below && above) {
      const [low, high] = [Math.min(below.x, above.x), Math.max(below.x, above.x)];
      const isInside = straight > low && straight < high && tries % 3 !== 0;
      next = isInside ? straight : (low + high) / 2;
    } else if (Number.isFinite(straight) && Math.abs(straight - point.x) < 1e6 * Math.max(1, Math.abs(point.x))) {
      next = straight;
    } else {
      // The formula is constant around here, so the search goes further away, on both sides in turn.
      step *= -2;
      next = start + step;
    }
    if (next === point.x) break;
  }
  const isBetween = sides.below !== undefined && sides.above !== undefined;
  const farthest = Math.max(NEAR_ENOUGH, near, isBetween ? ONE_STEP * Math.abs(goal) : 0);
  return Math.abs(best.off) <= farthest ? { x: best.x, value: goal + best.off } : undefined;
}
