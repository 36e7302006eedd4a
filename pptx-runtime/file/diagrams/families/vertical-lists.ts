/** Layouts with items below one another. */
import { ANGLE_UNITS_PER_DEGREE, PERCENT_SCALE } from "../../../../shared/index.ts";
import { centredAt, DARK_TEXT, type DiagramBox, type Rect } from "../boxes.ts";
import {
  bulletTexts,
  dgmBulletLines,
  fitSize,
  fitSizeW,
  fittedBullets,
  fittedTexts,
  plainLines,
  wrappedTexts,
} from "../text-fit.ts";
import { type Diagram, eachRoot, extent, LIST_TEXT, lineColorOf, listLook, share } from "./family.ts";

const LEFT_DARK_TEXT = { textColor: DARK_TEXT, align: "l" } as const;

export function stacked(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const gap = 0.06 * height;
  const h = share(height, roots.length, gap);
  return eachRoot(diagram, (node, index, fill) => {
    const size = fitSize(h, node.texts.length + bulletTexts(node).length);
    const lines = [...plainLines(node.texts, size, true), ...dgmBulletLines(node, 0.8 * size)];
    return { rect: [0, index * (h + gap), width, h], prst: "roundRect", fill, align: "l", lines };
  });
}

/** A label with its bullets in a pale box beside it. */
export function sideList(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const gap = 0.045 * height;
  const h = Math.min(share(0.98 * height, roots.length, gap), 0.2 * height);
  return eachRoot(diagram, (node, index, fill) => {
    const y = 0.02 * height + index * (h + gap);
    const label: DiagramBox = {
      rect: [0, y, 0.36 * width, h],
      prst: "roundRect",
      fill,
      lines: fittedTexts(node, h, 20),
    };
    const lines = fittedBullets(node, h, 15);
    if (lines.length === 0) return label;
    const list: Rect = [0.355 * width, y + 0.1 * h, 0.645 * width, 0.8 * h];
    return [{ rect: list, ...listLook(node, fill, 0.16), align: "l", lines }, label];
  });
}

/** A label, and an arrow beside it with its bullets. */
export function arrowList(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const h = height / extent(1, roots.length, 0.1);
  return eachRoot(diagram, (node, index, fill) => {
    const y = 1.1 * index * h;
    const lines = fittedBullets(node, h, 15);
    const arrow: DiagramBox = { rect: [0.4 * width, y, 0.6 * width, h], prst: "rightArrow", adjust: { adj1: 75000 } };
    return [
      { ...arrow, ...listLook(node, fill, 0.4), align: "l", lines },
      { rect: [0, y, 0.4 * width, h], prst: "roundRect", fill, lines: fittedTexts(node, h, 20) },
    ];
  });
}

/** A chevron that points down, with its bullets beside it. The label is a separate box, so that it isn't rotated. */
export function chevronList(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const gap = 0.045 * height;
  const h = share(height, roots.length, gap);
  const chevron = Math.min(0.16 * width, 0.75 * h);
  const list = width - 1.2 * chevron;
  return eachRoot(diagram, (node, index, fill) => {
    const y = index * (h + gap);
    return [
      { rect: centredAt(chevron / 2, y + h / 2, h, chevron), prst: "chevron", rot: 90 * ANGLE_UNITS_PER_DEGREE, fill },
      {
        rect: [0, y + 0.45 * chevron, chevron, h - 0.75 * chevron],
        lines: wrappedTexts(node.texts, 0.9 * h, 0.85 * chevron, 13),
      },
      {
        rect: [1.2 * chevron, y, list, h],
        prst: "roundRect",
        adjust: { adj: 10000 },
        fill: "#FFFFFF",
        stroke: lineColorOf(fill, "#999999"),
        ...LEFT_DARK_TEXT,
        lines: dgmBulletLines(node, fitSizeW(0.92 * h, 0.94 * list, bulletTexts(node), 13)),
      },
    ];
  });
}

export function strips(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const gap = 0.05 * height;
  const h = share(height, roots.length, gap);
  return eachRoot(diagram, (node, index, fill) => ({
    rect: [0.2 * width, index * (h + gap), 0.45 * width, h],
    stroke: lineColorOf(fill),
    ...LEFT_DARK_TEXT,
    lines: fittedTexts(node, h, 24, 1.4),
  }));
}

/** A title over the upper border of an outlined list. */
export function boxList(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const pitch = height / roots.length;
  const listed = roots.some((root) => root.children.length > 0);
  const title = (listed ? 0.34 : 0.7) * pitch;
  const body = (listed ? 0.73 : 0.63) * pitch;
  return eachRoot(diagram, (node, index, fill) => {
    const y = (index + 0.04) * pitch;
    const free = body - 0.5 * title;
    const label: DiagramBox = {
      rect: [0.053 * width, y, 0.692 * width, title],
      prst: "roundRect",
      fill,
      align: "l",
      lines: fittedTexts(node, title, 14, 2),
    };
    const list: DiagramBox = {
      rect: [0, y + title, width, free],
      ...LIST_TEXT,
      lines: fittedBullets(node, free, 16),
    };
    const frame: DiagramBox = { rect: [0, y + 0.5 * title, width, body], stroke: lineColorOf(fill) };
    return [frame, label, ...(node.children.length > 0 ? [list] : [])];
  });
}

/** Boxes along the right half of a triangle. */
export function pyramidList(diagram: Diagram): DiagramBox[] {
  const { roots, width, height, colors } = diagram;
  const side = Math.min(width / 1.15, height);
  const left = (width - 1.15 * side) / 2;
  const gap = (0.09 * side) / roots.length;
  const h = share(0.75 * side, roots.length, gap);
  const boxes = eachRoot(diagram, (node, index, fill) => {
    const rect: Rect = [left + 0.5 * side, 0.12 * side + index * (h + gap), 0.65 * side, h];
    const lines = wrappedTexts([...node.texts, ...bulletTexts(node)], h, rect[2], 20);
    return { rect, prst: "roundRect", fill: "#FFFFFF", stroke: lineColorOf(fill), textColor: DARK_TEXT, lines };
  });
  return [{ rect: [left, 0, side, side], prst: "triangle", fill: colors[0] }, ...boxes];
}

export function pyramid(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const base = Math.min(0.62 * width, 1.05 * height);
  const h = height / roots.length;
  const sideInset = base / (2 * roots.length);
  const steps = eachRoot(diagram, (node, index, fill) => {
    const w = (base * (index + 1)) / roots.length;
    const outline =
      index === 0
        ? { prst: "triangle" }
        : { prst: "trapezoid", adjust: { adj: (sideInset / Math.min(w, h)) * PERCENT_SCALE } };
    const lines = fittedTexts(node, h, 22);
    return { rect: [(width - w) / 2, index * h, w, h], ...outline, fill, textColor: DARK_TEXT, lines };
  });
  // The tip is too narrow for its text, which therefore extends beyond it.
  return steps.flatMap((step) => {
    if (step.prst !== "triangle") return [step];
    const [x, y, w] = step.rect;
    const text = { rect: [x, y + h / 3, w, (2 * h) / 3] as const, textColor: DARK_TEXT, lines: step.lines ?? [] };
    return [{ ...step, lines: [] }, text];
  });
}
