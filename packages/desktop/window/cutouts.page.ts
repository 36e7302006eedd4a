/** Cuts holes into a view, through which the window's own page is visible and can be clicked. */
import type { Rectangle } from "../base/rectangles.ts";

/** A hole. Like a view's bounds, it is relative to the window's content area. */
export interface Cutout extends Rectangle {
  /** The radius of the corners. */
  readonly radius?: number;
  /** A CSS `box-shadow`, which is visible on the view around the hole. */
  readonly shadow?: string;
  /** A CSS colour that covers the rest of the view. Clicks there reach the window's own page. */
  readonly veil?: string | undefined;
}

export type ShapeView = (box: HTMLElement, bounds: Rectangle | undefined, cutouts: readonly Cutout[]) => void;

export const shapeView: ShapeView = (box, bounds, cutouts) => {
  const [left, top] = [bounds?.x ?? 0, bounds?.y ?? 0];
  const holes = cutouts.map(({ x, y, ...rest }) => ({ radius: 0, ...rest, x: x - left, y: y - top }));
  type Hole = (typeof holes)[number];

  function overlapOf(a: Hole, b: Hole): Hole[] {
    const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)];
    const width = Math.min(a.x + a.width, b.x + b.width) - x;
    const height = Math.min(a.y + a.height, b.y + b.height) - y;
    return width > 0 && height > 0 ? [{ x, y, width, height, radius: 0 }] : [];
  }

  // With the even-odd rule, the view would be visible where two holes overlap. So each overlap is added as another
  // hole.
  const regions: Hole[] = [];
  for (const hole of holes) regions.push(...regions.flatMap((region) => overlapOf(region, hole)), hole);
  const outlines = regions.map((region) => {
    const { x, y, width, height, radius } = region;
    const isAlone = regions.every((other) => other === region || overlapOf(region, other).length === 0);
    const r = isAlone ? Math.min(radius, width / 2, height / 2) : 0;
    const corner = (dx: number, dy: number) => `a${r} ${r} 0 0 1 ${dx} ${dy}`;
    const [across, down] = [width - 2 * r, height - 2 * r];
    return `M${x + r} ${y}h${across}${corner(r, r)}v${down}${corner(-r, r)}h${-across}${corner(-r, -r)}v${-down}${corner(r, -r)}z`;
  });
  const whole = "M-9999 -9999H99999V99999H-9999z";
  box.style.clipPath = holes.length > 0 ? `path(evenodd, "${whole}${outlines.join("")}")` : "none";

  for (const shade of box.querySelectorAll("i")) shade.remove();
  const addShade = () => {
    const shade = box.appendChild(document.createElement("i"));
    shade.style.cssText = "position: absolute; inset: 0; pointer-events: none";
    return shade;
  };
  for (const { x, y, width, height, radius, shadow, veil } of holes) {
    if (veil) addShade().style.background = veil;
    if (!shadow) continue;
    const shade = addShade();
    const place = { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px` };
    Object.assign(shade.style, { ...place, borderRadius: `${radius}px`, boxShadow: shadow });
  }
};
