/**
 * Within one `a:path`, a figure inside another is a hole, whichever way it runs. Paths are joined and filled by their
 * winding, where a hole must run against the figure around it.
 */
import type { PathCommand, PathPoint } from "./path-commands.ts";

/** The greatest number of figures, since each is compared with all larger ones. */
const MAX_FIGURES = 256;

interface Figure {
  commands: readonly PathCommand[];
  /** The points of the figure, including the control points of curves. This is exact enough to find what is inside. */
  readonly points: readonly PathPoint[];
  /** The figure's area, whose sign tells its direction. */
  area: number;
}

export function withHolesReversed(commands: readonly PathCommand[]): readonly PathCommand[] {
  const starts = commands.flatMap(({ letter }, at) => (letter === "M" ? at : []));
  if (starts.length < 2 || starts.length > MAX_FIGURES || starts[0] !== 0) return commands;
  const figures = starts.map((start, index) => figureOf(commands.slice(start, starts[index + 1])));
  const bySize = figures.toSorted((one, other) => Math.abs(other.area) - Math.abs(one.area));
  for (const [index, figure] of bySize.entries()) {
    const [first] = figure.points;
    const around = first && bySize.slice(0, index).findLast(({ points }) => encloses(points, first));
    if (!around || around.area * figure.area <= 0) continue;
    figure.commands = reversed(figure);
    figure.area = -figure.area;
  }
  return figures.flatMap((figure) => figure.commands);
}

function figureOf(commands: readonly PathCommand[]): Figure {
  const points = commands.flatMap((command) => command.points);
  const area = points.reduce((sum, { x, y }, at) => {
    const before = points.at(at - 1) ?? { x, y };
    return sum + (before.x * y - x * before.y) / 2;
  }, 0);
  return { commands, points, area };
}

function encloses(ring: readonly PathPoint[], { x, y }: PathPoint): boolean {
  let inside = false;
  let from = ring.at(-1);
  for (const to of ring) {
    if (from && from.y > y !== to.y > y && x < to.x + ((from.x - to.x) * (y - to.y)) / (from.y - to.y))
      inside = !inside;
    from = to;
  }
  return inside;
}

/** A figure in the opposite direction. One that goes on after it has closed stays as it is. */
function reversed({ commands, points }: Figure): readonly PathCommand[] {
  const close = commands.findIndex(({ letter }) => letter === "Z");
  if (close >= 0 && close < commands.length - 1) return commands;
  const segments = commands.slice(1, close < 0 ? undefined : close).reverse();
  const ahead = [...points];
  const take = ({ letter, points: own }: PathCommand) => ({ letter, points: ahead.splice(-own.length).reverse() });
  const drawn = [...commands.slice(0, 1), ...segments].map(take);
  return [...drawn, ...commands.slice(drawn.length)];
}
