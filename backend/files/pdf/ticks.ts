/** Finds tick boxes that a form draws instead of printing them as letters, and writes ☒ or ☐ for each. */
import { type Box, holdsPoint } from "./geometry.ts";
import type { Run } from "./runs.ts";

/** Limits for the sides of a tick box, in points. */
const SMALLEST = 5;
export const LARGEST_BOX = 30;
/** The largest box beside small letters, in points, and beside others, in em. */
const USUAL = 16;
const MAX_SIZE = 1.6;
const MAX_UNEVENNESS = 1.5;
/**
 * The largest gap between a box and the text beside it, in heights of the box. That can be the text before it, when the
 * box ends a line and its own text begins in the next.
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
  // Circles are a choice when one is taken and others aren't. Those that are all alike belong to a chart's legend.
  const isChoice = new Set(frames.filter(({ isCircle }) => isCircle).map((frame) => markOf(frame, shapes))).size > 1;
  return frames.flatMap((frame) => {
    if (frame.isCircle && !isChoice) return [];
    const size = frame.bottom - frame.top;
    const baseline = frame.bottom - size * 0.1;
    // Adjoining boxes are for a number, one digit in each, and are no choice.
    const isOfRow = frames.some((other) => other !== frame && touches(frame, other));
    const isFilled = runs.some((run) =>
      holdsPoint(frame, [(run.left + run.right) / 2, run.baseline - run.size * 0.35]),
    );
    const hasWords = runs.some(
      (run) =>
        Math.abs(run.baseline - baseline) < size / 2 &&
        // Smaller ones are the bullets of a list.
        size > run.size / 2 &&
        size <= Math.max(USUAL, MAX_SIZE * run.size) &&
        Math.min(Math.abs(run.left - frame.right), Math.abs(frame.left - run.right)) < MAX_GAP * size,
    );
    if (isOfRow || isFilled || !hasWords) return [];
    return [{ text: markOf(frame, shapes) ?? "", left: frame.left, right: frame.right, baseline, size }];
  });
}

/** The sign for a box on a form. Undefined for a shape that isn't there to be ticked, such as an icon. */
function markOf(frame: Shape, shapes: readonly Shape[]): "☒" | "☐" | undefined {
  const largest = Math.max(USUAL, frame.bottom - frame.top + MAX_UNEVENNESS);
  const inside = shapes.filter(
    ({ left, right, top, bottom }) =>
      Math.max(right - left, bottom - top) <= largest && holdsPoint(frame, [(left + right) / 2, (top + bottom) / 2]),
  );
  if (frame.isFrame) return inside.some((shape) => !shape.isFrame) ? "☒" : "☐";
  // Browsers print a white tick on a coloured box, and a dot in a circle.
  const strokes = inside.filter((shape) => !shape.isFrame && !shape.isRound);
  if (!frame.isStroked) return strokes.length === 1 ? "☒" : undefined;
  if (strokes.length > 0) return undefined;
  const isDot = (shape: Shape) => shape.right - shape.left < 0.8 * (frame.right - frame.left);
  return inside.some(isDot) ? "☒" : "☐";
}

/** Leaves out the sides of tick boxes, which would otherwise be taken for ruling lines of a table. */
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
  return (isFrame || isRound) && Math.min(width, height) >= SMALLEST && Math.abs(width - height) <= MAX_UNEVENNESS;
}

function isSame(one: Box, other: Box): boolean {
  return Math.abs(one.left - other.left) < SMALLEST / 2 && Math.abs(one.top - other.top) < SMALLEST / 2;
}

function touches(one: Box, other: Box): boolean {
  return (
    one.left - 1 < other.right && other.left - 1 < one.right && one.top - 1 < other.bottom && other.top - 1 < one.bottom
  );
}
