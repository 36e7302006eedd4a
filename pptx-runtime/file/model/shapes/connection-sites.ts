/**
 * The connection sites of shapes. Files refer to a site by its index in the list of its preset, and each preset has
 * another list.
 */

/** A site's position relative to the shape's box. */
interface ConnectionSite {
  readonly idx: number;
  readonly x: number;
  readonly y: number;
}

const site = (idx: number, x: number, y: number): ConnectionSite => ({ idx, x, y });

function sides(top: number, left: number, bottom: number, right: number): readonly ConnectionSite[] {
  return [site(top, 0.5, 0), site(left, 0, 0.5), site(bottom, 0.5, 1), site(right, 1, 0.5)];
}

const NEAR = (1 - Math.SQRT1_2) / 2;
const FAR = 1 - NEAR;
const BOXED = sides(0, 1, 2, 3);
const ROUND = [...sides(0, 2, 4, 6), site(1, NEAR, NEAR), site(3, NEAR, FAR), site(5, FAR, FAR), site(7, FAR, NEAR)];
const TRIANGLE = [
  site(0, 0.5, 0),
  site(1, 0.25, 0.5),
  site(2, 0, 1),
  site(3, 0.5, 1),
  site(4, 1, 1),
  site(5, 0.75, 0.5),
];

const FAMILIES: readonly (readonly [presets: RegExp, sites: readonly ConnectionSite[]])[] = [
  [/^(ellipse|donut|noSmoking|smileyFace|flowChart(Connector|Or|SummingJunction))$/, ROUND],
  [/^(snip\w+|round2\w+)Rect$/, sides(3, 2, 1, 0)],
  [/^(can|flowChartMagneticDisk)$/, sides(1, 2, 3, 4)],
  [/^triangle$/, TRIANGLE],
];

export function connectionSitesOf(preset = "rect"): readonly ConnectionSite[] {
  return FAMILIES.find(([presets]) => presets.test(preset))?.[1] ?? BOXED;
}
