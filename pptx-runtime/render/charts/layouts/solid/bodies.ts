/** 3D columns with shapes other than boxes. */
import type { Point } from "../../../../../ooxml/drawing/portable.ts";
import { clamp } from "../../../../../shared/index.ts";
import type { ChartBodyShape } from "../../../../file/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { shade } from "../../colors.ts";
import type { Bar } from "../../elements/bars.ts";
import type { AxisScale } from "../../ticks.ts";
import type { Block } from "./columns.ts";
import type { Corner } from "./projection.ts";
import { facePath, type Stage, TOP_SHADE } from "./stage.ts";

/** The number of sides of a round body, which are enough to make it look smooth. */
const ROUND_SIDES = 60;

/** The width of a body at both ends of a bar, in shares of its base. `tip` is the value at which it comes to a point. */
export function taperOf(shape: ChartBodyShape, { from, to, value }: Bar, base: number, tip: number, scale: AxisScale) {
  if (shape === "cylinder") return { from: 1, to: 1 };
  const end = shape.endsWith("ToMax") ? (value < 0 ? scale.min : scale.max) : tip;
  const widthAt = (height: number) => (end === base ? 1 : clamp(1 - (height - base) / (end - base), 0, 1));
  return { from: widthAt(from), to: widthAt(to) };
}

/** Draws a body within a block. `upper` and `lower` are the widths of its ends relative to the block. */
export function drawBody(
  canvas: ChartCanvas,
  stage: Stage,
  { left, right, top, bottom, front, back }: Block,
  shape: ChartBodyShape,
  { upper, lower }: { upper: number; lower: number },
  color: string,
): void {
  const isRound = !shape.startsWith("pyramid");
  const sides = isRound ? ROUND_SIDES : 4;
  // The corners of a pyramid's base are those of the block.
  const reach = isRound ? 0.5 : Math.SQRT1_2;
  const angleOf = (side: number) => (2 * Math.PI * (side + 0.5)) / sides;
  const corner = (side: number, y: number, share: number): Corner => [
    (left + right) / 2 + reach * share * (right - left) * Math.cos(angleOf(side)),
    y,
    (front + back) / 2 + reach * share * (back - front) * Math.sin(angleOf(side)),
  ];
  for (let side = 0; side < sides; side++) {
    const face = [
      corner(side, bottom, lower),
      corner(side + 1, bottom, lower),
      corner(side + 1, top, upper),
      corner(side, top, upper),
    ];
    if (!looksAtViewer(face.map(stage.project))) continue;
    const middle = angleOf(side + 0.5);
    const fill = shade(color, 0.81 - 0.19 * (Math.cos(middle) + Math.sin(middle)));
    // The stroke covers the gaps between the sides.
    canvas.path({ d: facePath(stage, face), fill, stroke: isRound ? fill : undefined });
  }
  if (upper === 0) return;
  const lid = Array.from({ length: sides }, (_, side) => corner(side, top, upper));
  canvas.path({ d: facePath(stage, lid), fill: shade(color, TOP_SHADE) });
}

function looksAtViewer(face: readonly Point[]): boolean {
  const doubledArea = face.reduce((sum, [x, y], at) => {
    const [nextX, nextY] = face[(at + 1) % face.length] ?? [x, y];
    return sum + x * nextY - nextX * y;
  }, 0);
  return doubledArea < 0;
}
