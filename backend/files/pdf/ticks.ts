/** Finds the tick boxes that a form draws as shapes, and not as letters, and writes ☒ or ☐ for each. */
import { type Box, holdsPoint } from "./geometry.ts";
import type { Run } from "./runs.ts";

/** In points: the minimum and maximum length of a tick box's sides. */
const MIN_BOX = 5;
export const MAX_BOX = 30;
/** The maximum size of a tick box, in points beside small letters, and in em beside larger ones. */
const USUAL = 16;
const MAX_SIZE = 1.6;
const MAX_UNEVENNESS = 1.5;
/**
 * The maximum gap between a box and the text beside it, relative to the height of the box. The text can also be on the
 * left, if the box is at the end of a line, and its own text begins in the next line. Boxes below each other may be
 * further away, since they can be a column of a table.
 */
const MAX_GAP = 1.2;
/** A page with more shapes is a drawing. */
const MAX_SHAPES = 500;

/** A small shape. */
export interface Shape extends Box {
  /** Whether all its sides are horizontal or vertical. */
  readonly isFrame: boolean;
  /** Whether it is a circle, or a box with round corners. */
  readonly isRound: boolean;
  readonly isCircle: boolean;
  /** Whether it is drawn with lines, and not only filled. */
  readonly isStroked: boolean;
}

export function ticksOf(shapes: readonly Shape[], runs: readonly Run[]): Run[] {
  if (shapes.length > MAX_SHAPES) return [];
  const frames = shapes
    .filter((shape) => isBox(shape) && markOf(shape, shapes))
    .filter((frame, at, all) => all.findIndex((other) => isSame(frame, other)) === at);
  // Circles are options if one is selected and others aren't. If all are alike, they belong to the legend of a chart.
  const isChoice = new Set(frames.filter(({ isCircle }) => isCircle).map((frame) => markOf(frame, shapes))).size > 1;
  return frames.flatMap((frame) => {
    if (frame.isCircle && !isChoice) return [];
    const size = frame.bottom - frame.top;
    const baseline = frame.bottom - size * 0.1;
    // Adjoining boxes are for the digits of a number, and not for ticks.
    const isOfRow = frames.some((other) => other !== frame && touches(frame, other));
    const isFilled = runs.some((run) =>
      holdsPoint(frame, [(run.left + run.right) / 2, run.baseline - run.size * 0.35]),
    );
    const isInColumn = frames.some((other) => other !== frame && isBelow(frame, other));
    const hasWords = runs.some(
      (run) =>
        Math.abs(run.baseline - baseline) < size / 2 &&
        // Smaller boxes are the bullets of a list.
        size > run.size / 2 &&
        size <= Math.max(USUAL, MAX_SIZE * run.size) &&
        (isInColumn || Math.min(Math.abs(run.left - frame.right), Math.abs(frame.left - run.right)) < MAX_GAP * size),
    );
    if (isOfRow || isFilled || !hasWords) return [];
    return [{ text: markOf(frame, shapes) ?? "", left: frame.left, right: frame.right, baseline, size }];
  });
}

/** The sign for a tick box. Undefined for other shapes, such as icons. */
function markOf(frame: Shape, shapes: readonly Shape[]): "☒" | "☐" | undefined {
  const largest = Math.max(USUAL, frame.bottom - frame.top + MAX_UNEVENNESS);
  const inside = shapes.filter(
    ({ left, right, top, bottom }) =>
      Math.max(right - left, bottom - top) <= largest && holdsPoint(frame, [(left + right) / 2, (top + bottom) / 2]),
  );
  if (frame.isFrame) return inside.some((shape) => !shape.isFrame) ? "☒" : "☐";
  // Browsers print a selected checkbox as a white tick on a coloured box, and a selected option as a dot in a circle.
  const strokes = inside.filter((shape) => !shape.isFrame && !shape.isRound);
  if (!frame.isStroked) return strokes.length === 1 ? "☒" : undefined;
  if (strokes.length > 0) return undefined;
  const isDot = (shape: Shape) => shape.right - shape.left < 0.8 * (frame.right - frame.left);
  return inside.some(isDot) ? "☒" : "☐";
}

/** Removes the sides of tick boxes, which would otherwise be taken for the ruling lines of a table. */
export function withoutSides(rules: readonly Box[], ticks: readonly Run[]): readonly Box[] {
  if (ticks.length === 0) return rules;
  return rules.filter(
    (rule) =>
      !ticks.some(
        ({ left, right, baseline, size }) =>
          left - 1 < rule.left &&
          rule.right < right + 1 &&
          baseline - size < rule.top &&
          rule.bottom < baseline + size / 4,
      ),
  );
}

function isBox({ isFrame, isRound, left, top, right, bottom }: Shape): boolean {
  const [width, height] = [right - left, bottom - top];
  return (isFrame || isRound) && Math.min(width, height) >= MIN_BOX && Math.abs(width - height) <= MAX_UNEVENNESS;
}

function isSame(one: Box, other: Box): boolean {
  return Math.abs(one.left - other.left) < MIN_BOX / 2 && Math.abs(one.top - other.top) < MIN_BOX / 2;
}

/** Whether two boxes have the same left and right edges. */
function isBelow(one: Box, other: Box): boolean {
  return Math.abs(one.left - other.left) < 1 && Math.abs(one.right - other.right) < 1;
}

function touches(one: Box, other: Box): boolean {
  return (
    one.left - 1 < other.right && other.left - 1 < one.right && one.top - 1 < other.bottom && other.top - 1 < one.bottom
  );
}
