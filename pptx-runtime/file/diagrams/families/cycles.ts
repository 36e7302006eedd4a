/** Layouts with items around the centre of the frame. */
import { resolveColor } from "../../../../ooxml/drawing/portable.ts";
import { ANGLE_UNITS_PER_DEGREE, clamp, EMU_PER_PT, EMU_PER_PX, RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import { centredAt, DARK_TEXT, type DiagramBox } from "../boxes.ts";
import { dgmTint } from "../colors.ts";
import type { DiagramNode } from "../data-model.ts";
import { dgmBulletLines, fittedTexts, plainLines } from "../text-fit.ts";
import { type Diagram, eachRoot, headAndItems, LIST_TEXT, share } from "./family.ts";

/** The quadrants clockwise from the top left: the start angle of the wedge, and its direction from the centre. */
const QUADRANTS = [
  { startDeg: 180, dx: -1, dy: -1 },
  { startDeg: 270, dx: 1, dy: -1 },
  { startDeg: 0, dx: 1, dy: 1 },
  { startDeg: 90, dx: -1, dy: 1 },
];

/** The point on an ellipse around the frame's centre, as a fraction of a turn clockwise from the top. */
function onRing({ width, height }: Diagram, turn: number, rx: number, ry = rx): [x: number, y: number] {
  const angle = (turn - 0.25) * 2 * Math.PI;
  return [width / 2 + rx * Math.cos(angle), height / 2 + ry * Math.sin(angle)];
}

/** Arrows that all point at the centre. */
export function arrowRing(diagram: Diagram): DiagramBox[] {
  const count = diagram.roots.length;
  const radius = Math.min(diagram.width, diagram.height) / 2;
  const h = radius * Math.min(0.98, 4.66 / count);
  const w = h * clamp(0.885 + (count - 3) * 0.055, 0.8, 1.8);
  const size = clamp(2 + (0.08 * h) / EMU_PER_PT, 5, 20);
  return eachRoot(diagram, (node, index, fill) => ({
    rect: centredAt(...onRing(diagram, index / count, radius - h / 2), w, h),
    prst: "downArrow",
    adjust: { adj1: 50000, adj2: 32000 },
    rot: Math.round((360 * ANGLE_UNITS_PER_DEGREE * index) / count),
    fill,
    lines: plainLines(node.texts, size),
  }));
}

/** Four quarters of a circle, each with its bullets in the corner next to it. */
export function cycleMatrix({ roots, width, height, colors, ctx }: Diagram): DiagramBox[] {
  const [radius, gap] = [0.44 * height, 0.015 * height];
  const [w, h, margin] = [0.333 * width, 0.316 * height, 0.064 * width];
  const labelPt = clamp((0.115 * radius) / EMU_PER_PT, 10, 24);
  const items = QUADRANTS.flatMap((quadrant, index) => {
    const node = roots[index];
    return node ? [{ ...quadrant, node }] : [];
  });

  const lists = items.map<DiagramBox>(({ node, dx, dy }) => ({
    rect: [dx < 0 ? margin : width - margin - w, dy < 0 ? 0 : height - h, w, h],
    prst: "roundRect",
    adjust: { adj: 9000 },
    fill: "#FFFFFF",
    stroke: resolveColor(node.fill?.element, ctx)?.slice(0, 7) ?? colors[0],
    ...LIST_TEXT,
    textColor: "#000000",
    lines: dgmBulletLines(node, clamp(0.45 * labelPt, 8, 12)),
  }));
  const wedges = items.flatMap<DiagramBox>(({ node, startDeg, dx, dy }) => {
    const [x, y] = [width / 2 + dx * gap, height / 2 + dy * gap];
    return [
      {
        rect: centredAt(x, y, 2 * radius, 2 * radius),
        prst: "pie",
        adjust: { adj1: startDeg * ANGLE_UNITS_PER_DEGREE, adj2: (startDeg + 90) * ANGLE_UNITS_PER_DEGREE },
        fill: node.fill ?? colors[0],
      },
      {
        rect: centredAt(x + dx * 0.5 * radius, y + dy * 0.5 * radius, 0.9 * radius, 1.6 * labelPt * EMU_PER_PT),
        lines: plainLines(node.texts, labelPt),
      },
    ];
  });
  const hub = centredAt(width / 2, height / 2, 0.14 * height, 0.14 * height);
  return [...lists, ...wedges, { rect: hub, prst: "donut", adjust: { adj: 28000 }, fill: "#FFFFFF" }];
}

/** Small circles around a large one. */
export function radial(diagram: Diagram): DiagramBox[] {
  const { width, height, colors } = diagram;
  const [hub, ring] = headAndItems(diagram);
  const [large, small] = [0.28 * Math.min(width, height), 0.17 * Math.min(width, height)];
  const circle = (node: DiagramNode, [x, y]: [number, number], radius: number, cap: number): DiagramBox => ({
    rect: centredAt(x, y, 2 * radius, 2 * radius),
    prst: "ellipse",
    fill: dgmTint(colors[0], 0.45),
    textColor: DARK_TEXT,
    lines: fittedTexts(node, 2 * radius, cap, 1.6),
  });
  return [
    ...ring.map((node, index) => circle(node, onRing(diagram, index / ring.length, large + 0.82 * small), small, 20)),
    circle(hub, [width / 2, height / 2], large, 26),
  ];
}

/** Ellipses along an arc to the right of an empty circle, each with its bullets beside it. */
export function radialList(diagram: Diagram): DiagramBox[] {
  const { roots, width, height, colors } = diagram;
  const listed = roots.some((root) => root.children.length > 0);
  const hub = 0.4 * Math.min(width, height);
  const gap = (0.1 * height) / roots.length;
  const h = share(height, roots.length, gap);
  const w = Math.min(listed ? 1.2 * h : 3.6 * h, (listed ? 0.3 : 0.5) * width);
  const reach = Math.min(0.2 * width, width - hub - w);
  const left = listed ? 0 : (width - hub - reach - w) / 2;
  const [x, y] = [left + hub / 2, height / 2];
  const items = eachRoot(diagram, (node, index, fill) => {
    const itemY = index * (h + gap) + h / 2;
    const fromMiddle = (index + 0.5) / roots.length - 0.5;
    const itemX = left + hub + reach * Math.sqrt(1 - 3 * fromMiddle ** 2) + w / 2;
    const [dx, dy] = [itemX - x, itemY - y];
    const list = itemX + 0.55 * w;
    const lines = dgmBulletLines(node, 16);
    return [
      {
        rect: centredAt(x + dx / 2, y + dy / 2, Math.hypot(dx, dy), 2 * EMU_PER_PX),
        rot: Math.round((Math.atan2(dy, dx) / RADIANS_PER_DEGREE) * ANGLE_UNITS_PER_DEGREE),
        fill: colors[0],
      },
      { rect: centredAt(itemX, itemY, w, h), prst: "ellipse", fill, lines: fittedTexts(node, h) },
      ...(lines.length > 0
        ? [{ rect: [list, itemY - h / 2, width - list, h], ...LIST_TEXT, anchor: "ctr", lines } as const]
        : []),
    ];
  });
  // The spokes begin under the circle and end under the ellipses.
  const spokes = items.filter(({ rot }) => rot !== undefined);
  const rest = items.filter(({ rot }) => rot === undefined);
  return [...spokes, { rect: centredAt(x, y, hub, hub), prst: "ellipse", fill: dgmTint(colors[0], 0.45) }, ...rest];
}

export function cycle(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const w = Math.min(width / 3.6, height / 2.6);
  const h = 0.6 * w;
  return eachRoot(diagram, (node, index, fill) => ({
    rect: centredAt(...onRing(diagram, index / roots.length, (width - w) / 2, (height - h) / 2), w, h),
    prst: "roundRect",
    fill,
    lines: fittedTexts(node, h, 18),
  }));
}
