/** Tells what the lines and areas of a page are: ruling lines of tables, and small shapes such as tick boxes. */
import { type Box, boxAround, type Matrix, placed, within } from "./geometry.ts";
import { MAX_BOX, type Shape } from "./ticks.ts";

/** A path as a list of the PDF reader's drawing steps. It is either drawn with lines or only filled. */
export interface Outline {
  readonly steps: ArrayLike<number>;
  readonly matrix: Matrix;
  readonly isStroked: boolean;
}

/** In points: the maximum thickness and the minimum length of a ruling line. Thicker ones are coloured areas. */
const MAX_RULE_WIDTH = 2.5;
const MIN_RULE_LENGTH = 5;
/** The minimum distance of an outline from its centre, in radii, for a circle and for a box with round corners. */
const ON_CIRCLE = 0.95;
const ROUND_CORNERS = 1.1;
/** The maximum length of the path of a simple shape. Longer ones belong to maps, for example. */
const MAX_PATH_LENGTH = 1000;

/** The number of coordinates after each path command, by the number of the command. The last two are the end point. */
const PATH_STEPS = [2, 2, 6, 4, 0] as const;
const [MOVE, CLOSE] = [0, 4] as const;

export type Point = readonly [x: number, y: number];

/** Returns straight lines and narrow areas as thin boxes. */
export function thinBoxes(outlines: readonly Outline[], view: Matrix): Box[] {
  const boxes: Box[] = [];
  for (const { steps, matrix, isStroked } of outlines) {
    for (const { points, isStraight, isClosed } of piecesOf(steps, within(view, matrix))) {
      if (isStroked) {
        for (const [at, point] of points.entries()) {
          const before = points[at - 1] ?? (isClosed ? points.at(-1) : undefined);
          const line = boxAround([before ?? point, point]);
          if (isRule(line)) boxes.push(line);
        }
      } else if (isStraight && points.length > 1 && points.length <= MAX_PATH_LENGTH) {
        const area = boxAround(points);
        if (isRule(area)) boxes.push(area);
      }
    }
  }
  return boxes;
}

function isRule({ left, top, right, bottom }: Box): boolean {
  const sides = [right - left, bottom - top];
  return Math.min(...sides) <= MAX_RULE_WIDTH && Math.max(...sides) >= MIN_RULE_LENGTH;
}

/** The small shapes of a page. Filled areas only count if they are round, since most others are ruling lines. */
export function smallShapes(outlines: readonly Outline[], view: Matrix): Shape[] {
  return outlines.flatMap(({ steps, matrix, isStroked }) => {
    const points = simplePoints(steps, within(view, matrix));
    if (points.length === 0) return [];
    const { left, top, right, bottom } = boxAround(points);
    if (!(Math.max(right - left, bottom - top) <= MAX_BOX)) return [];
    const isFrame =
      points.length >= 4 &&
      points.every(([x, y], at) => {
        const [x0, y0] = points[at - 1] ?? [x, y];
        return Math.abs(x - x0) < 0.1 || Math.abs(y - y0) < 0.1;
      });
    const reach = Math.min(
      ...points.map(([x, y]) =>
        Math.hypot((2 * x - left - right) / (right - left), (2 * y - top - bottom) / (bottom - top)),
      ),
    );
    const isRound = !isFrame && points.length >= 5 && reach > ON_CIRCLE;
    const isCircle = isRound && reach < ROUND_CORNERS;
    return isStroked || isRound ? [{ left, top, right, bottom, isFrame, isRound, isCircle, isStroked }] : [];
  });
}

export function rectangleOf({ steps, matrix }: Outline): Box | undefined {
  const points = simplePoints(steps, matrix);
  if (points.length !== 4 && points.length !== 5) return undefined;
  const box = boxAround(points);
  const isCorner = ([x, y]: Point) =>
    Math.min(x - box.left, box.right - x) < 0.1 && Math.min(y - box.top, box.bottom - y) < 0.1;
  return points.every(isCorner) ? box : undefined;
}

/** The end points of the steps in a path. */
function simplePoints(steps: ArrayLike<number>, matrix: Matrix): Point[] {
  return steps.length > MAX_PATH_LENGTH ? [] : [...piecesOf(steps, matrix)].flatMap(({ points }) => points);
}

/** A part of a path that is drawn without lifting the pen. */
interface Piece {
  readonly points: readonly Point[];
  readonly isStraight: boolean;
  readonly isClosed: boolean;
}

export function* piecesOf(steps: ArrayLike<number>, matrix: Matrix): Generator<Piece> {
  let [points, isStraight]: [Point[], boolean] = [[], true];
  for (let at = 0; at < steps.length; ) {
    const step = steps[at] ?? CLOSE;
    const count = PATH_STEPS[step] ?? 0;
    if ((step === MOVE || step === CLOSE) && points.length > 0) {
      yield { points, isStraight, isClosed: step === CLOSE };
      [points, isStraight] = [[], true];
    }
    if (count > 0) points.push(placed(matrix, steps[at + count - 1] ?? 0, steps[at + count] ?? 0));
    if (count > 2) isStraight = false;
    at += count + 1;
  }
  if (points.length > 0) yield { points, isStraight, isClosed: false };
}
