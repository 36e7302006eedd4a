interface ArrowDrawing {
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

const LONGEST_HEAD = 9;
const HALF_WIDTH = 0.42;

/** The head's base, where the line ends, and its two corners beside that. Its tip is the arrow's end. */
export function arrowHead({ x1, y1, x2, y2 }: ArrowDrawing): {
  readonly base: Point;
  readonly corners: readonly [Point, Point];
} {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1;
  const [alongX, alongY] = [(x2 - x1) / length, (y2 - y1) / length];
  const head = Math.min(LONGEST_HEAD, length / 2);
  const base = { x: x2 - alongX * head, y: y2 - alongY * head };
  const side = HALF_WIDTH * head;
  return {
    base,
    corners: [
      { x: base.x - alongY * side, y: base.y + alongX * side },
      { x: base.x + alongY * side, y: base.y - alongX * side },
    ],
  };
}
