/** A sunburst: a hierarchy of labels as rings. The top level is the innermost ring, and larger branches come first. */
import { ellipsePoint } from "../../../../ooxml/drawing/portable.ts";
import { getOrCreate, maxOf, RADIANS_PER_DEGREE, sumOf } from "../../../../shared/index.ts";
import type { ChartSunburst } from "../../../file/index.ts";
import type { ChartWedge } from "../../tree/index.ts";
import type { ChartCanvas } from "../canvas.ts";
import { paletteColor } from "../defaults.ts";
import { seriesLabelLook } from "../elements/data-labels.ts";

interface Branch {
  label: string;
  value: number;
  children: Map<string, Branch>;
  /** The first point whose path ends here. */
  point?: number;
}

const HOLE_SHARE = 0.2;
const LABEL_COLOR = "#FFFFFF";
/** The maximum number of rings. The tree is traversed recursively, and a file can have any number of levels. */
const MAX_RINGS = 200;
const TRANSPARENT_RE = /^#[0-9a-f]{6}00$/i;

export function layOutSunburst(canvas: ChartCanvas): boolean {
  const { model, w, h } = canvas;
  const { sunburst } = model;
  if (!sunburst) return false;
  const root = buildTree(sunburst);
  if (root.children.size === 0) return false;

  const radius = Math.max(Math.min(w, h) / 2 - Math.max(4, 0.02 * Math.min(w, h)), 5);
  const hole = HOLE_SHARE * radius;
  const thickness = (radius - hole) / depthBelow(root);
  // The colours depend on the order of the data, not on the size of the branches.
  const topLabels = new Set(sunburst.levels.at(-1)?.filter(Boolean));
  const topColors = new Map([...topLabels].map((label, index) => [label, paletteColor(model, index)]));
  const wedges: ChartWedge[] = [];

  const drawChildren = (parent: Branch, ring: number, from: number, span: number, inherited?: string): void => {
    const radii = { outerR: hole + (ring + 1) * thickness, innerR: hole + ring * thickness };
    let startDeg = from;
    for (const branch of [...parent.children.values()].sort((a, b) => b.value - a.value)) {
      const own = branch.point === undefined ? undefined : sunburst.pointColors?.[branch.point];
      const color = own ?? inherited ?? topColors.get(branch.label) ?? paletteColor(model, 0);
      const sweepDeg = (branch.value / parent.value) * span;
      if (!own || !TRANSPARENT_RE.test(own)) {
        const wedge = { cx: w / 2, cy: h / 2, ...radii, startDeg, sweepDeg, color };
        wedges.push(wedge);
        drawLabelIfItFits(canvas, branch.label, wedge);
      }
      drawChildren(branch, ring + 1, startDeg, sweepDeg, color);
      startDeg += sweepDeg;
    }
  };
  drawChildren(root, 0, -90, 360);
  canvas.node.wedges = wedges;
  return true;
}

function buildTree({ levels, sizes }: ChartSunburst): Branch {
  const root: Branch = { label: "", value: 0, children: new Map() };
  const fromTheTop = levels.toReversed().slice(0, MAX_RINGS);
  for (const [point, size] of sizes.entries()) {
    if (!size) continue;
    let branch = root;
    for (const level of fromTheTop) {
      const label = level[point];
      if (!label) break;
      branch = getOrCreate(branch.children, label, () => ({ label, value: 0, children: new Map() }));
      branch.value += Math.abs(size);
    }
    branch.point ??= point;
  }
  root.value = sumOf([...root.children.values()].map(({ value }) => value));
  return root;
}

function depthBelow({ children }: Branch): number {
  const depths = [...children.values()].map((child) => 1 + depthBelow(child));
  return maxOf(depths, 0);
}

/** Draws a label along its ring, centred on the wedge and never upside down. */
function drawLabelIfItFits(canvas: ChartCanvas, text: string, wedge: ChartWedge): void {
  const { model } = canvas;
  const style = canvas.textStyle(seriesLabelLook(model, model.series[0]), { sizePt: 8, color: LABEL_COLOR });
  const { fontSizePx } = style;
  const width = canvas.measure(text, style);
  const radius = (wedge.innerR + wedge.outerR) / 2;
  if (width >= 0.9 * wedge.sweepDeg * RADIANS_PER_DEGREE * radius || fontSizePx >= 0.9 * (wedge.outerR - wedge.innerR))
    return;

  const middleDeg = wedge.startDeg + wedge.sweepDeg / 2;
  let rotationDeg = middleDeg + 90;
  while (rotationDeg > 90) rotationDeg -= 180;
  const [x, y] = ellipsePoint(wedge.cx, wedge.cy, radius, radius, middleDeg);
  const [cos, sin] = [Math.cos(rotationDeg * RADIANS_PER_DEGREE), Math.sin(rotationDeg * RADIANS_PER_DEGREE)];
  const corner = [x - (width * cos - fontSizePx * sin) / 2, y - (width * sin + fontSizePx * cos) / 2] as const;
  canvas.label(text, corner, { ...style, rotationDeg });
}
