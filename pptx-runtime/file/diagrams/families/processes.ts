/** Layouts with items as consecutive steps. */

import { mixColors, resolveSchemeColor } from "../../../../ooxml/drawing/portable.ts";
import { PERCENT_SCALE, sumOf } from "../../../../shared/index.ts";
import { centredAt, type DiagramBox, type Rect } from "../boxes.ts";
import { dgmTint } from "../colors.ts";
import { bulletTexts, fitSize, fittedBullets, fittedTexts, plainLines, wrappedTexts } from "../text-fit.ts";
import {
  colorOf,
  type Diagram,
  eachRoot,
  extent,
  LIST_TEXT,
  lineColorOf,
  listLook,
  share,
  tinted,
  unlessLast,
} from "./family.ts";

/** Circles with operators, of which the last is the result. */
export function equation(diagram: Diagram): DiagramBox[] {
  const { roots, width, height, colors } = diagram;
  const operatorRoom = 0.42;
  const diameter = Math.min(0.92 * height, width / extent(1, roots.length, operatorRoom));
  const gap = operatorRoom * diameter;
  const left = (width - extent(diameter, roots.length, gap)) / 2;
  return eachRoot(diagram, (node, index, fill) => {
    const x = left + index * (diameter + gap);
    const lines = wrappedTexts(node.texts, 0.72 * diameter, 0.78 * diameter);
    return [
      { rect: [x, (height - diameter) / 2, diameter, diameter], prst: "ellipse", fill, lines },
      ...unlessLast(diagram, index, {
        rect: centredAt(x + diameter + gap / 2, height / 2, 0.3 * diameter, 0.3 * diameter),
        prst: index === roots.length - 2 ? "mathEqual" : "mathPlus",
        fill: dgmTint(colors[0], 0.25),
      }),
    ];
  });
}

/** Columns with a header and its children, connected by dots. Without any children, they are simple cards. */
export function colProcess(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const gap = 0.045 * width;
  const w = share(width, roots.length, gap);
  const maxChildren = roots.reduce((most, root) => Math.max(most, root.children.length), 0);
  if (maxChildren === 0) return columnCards(diagram, w, gap);

  const used = 0.78 * height;
  const top = 0.55 * (height - used);
  const h = used / (1 + 1.48 * maxChildren);
  const rowGap = 0.48 * h;
  return eachRoot(diagram, (node, index, fill) => {
    const x = index * (w + gap);
    const steps = node.children.flatMap<DiagramBox>((child, row) => {
      const y = top + h + row * (rowGap + h);
      return [
        { rect: centredAt(x + w / 2, y + rowGap / 2, 0.14 * h, 0.14 * h), prst: "ellipse", fill },
        {
          rect: [x, y + rowGap, w, h],
          prst: "roundRect",
          adjust: { adj: 8000 },
          fill: tinted(fill, 0.25),
          textColor: "#404040",
          lines: wrappedTexts(child.texts, 0.7 * h, w, 17),
        },
      ];
    });
    return [{ rect: [x, top, w, h], fill, lines: wrappedTexts(node.texts, 0.9 * h, w) }, ...steps];
  });
}

function columnCards(diagram: Diagram, column: number, gap: number): DiagramBox[] {
  const { height } = diagram;
  const w = Math.min(column, 1.5 * height);
  return eachRoot(diagram, (node, index, fill) => ({
    rect: [index * (column + gap) + (column - w) / 2, 0.06 * height, w, 0.88 * height],
    prst: "roundRect",
    adjust: { adj: 10000 },
    fill: tinted(fill, 0.22),
    textColor: "#000000",
    anchor: "t",
    lines: wrappedTexts(node.texts, 0.25 * height, w, 22),
  }));
}

/** Bars that point down to the next one, each with its children next to one another. */
export function segments(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const isLast = (index: number) => index === roots.length - 1;
  const weights = roots.map(({ change }, index) => (isLast(index) ? 1 : 1.54) * Math.max(change?.scaleY ?? 1, 0.05));
  const unit = height / sumOf(weights);
  return eachRoot(diagram, (node, index, fill) => {
    const [y, h] = [unit * sumOf(weights.slice(0, index)), unit * (weights[index] ?? 0)];
    const outline = isLast(index) ? {} : { prst: "downArrowCallout" };
    const bar: DiagramBox = { rect: [0, y, width, h], ...outline, fill };
    const count = node.children.length;
    if (count === 0) return { ...bar, lines: wrappedTexts(node.texts, h, width) };
    const [title, list] = isLast(index) ? [0.54, 0.44] : [0.35, 0.3];
    const w = width / count;
    const children = node.children.map((child, place): DiagramBox => {
      const look = listLook({ ...node, children: [child] }, fill, 0.4);
      const lines = wrappedTexts([...child.texts, ...bulletTexts(child)], list * h, w);
      return { rect: [place * w, y + title * h, w, list * h], ...look, insets: [0, 0], lines };
    });
    const lines = wrappedTexts(node.texts, title * h, width);
    return [bar, { rect: [0, y, width, title * h], fill, insets: [0, 0], lines }, ...children];
  });
}

/** A staircase from the top left to the bottom right. */
export function stepped(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const gap = 0.055 * height;
  const [w, h] = [0.62 * width, share(height, roots.length, gap)];
  const step = roots.length > 1 ? (width - w) / (roots.length - 1) : 0;
  const arrow = 0.95 * gap;
  return eachRoot(diagram, (node, index, fill) => {
    const [x, y] = [index * step, index * (h + gap)];
    return [
      { rect: [x, y, w, h], fill, align: "l", lines: wrappedTexts([...node.texts, ...bulletTexts(node)], h, w, 16) },
      ...unlessLast(diagram, index, {
        rect: centredAt(x + 0.78 * w, y + h + gap / 2, 1.1 * arrow, arrow),
        prst: "downArrow",
        fill: typeof fill === "string" ? dgmTint(fill, 0.45) : "#BFBFBF",
      }),
    ];
  });
}

/** Interlocking chevrons for each root and its children. */
export function chevronRow({ roots, width, height, colors }: Diagram): DiagramBox[] {
  const items = roots.flatMap((root) => [root, ...root.children]);
  const [overlap, aspect] = [0.18, 0.42];
  const h = Math.min(0.34 * height, (aspect * width) / extent(1, items.length, -overlap));
  const w = h / aspect;
  const left = (width - extent(w, items.length, -overlap * w)) / 2;
  return items.map((item, index) => ({
    rect: [left + index * (1 - overlap) * w, (height - h) / 2, w, h],
    prst: "chevron",
    fill: colorOf(item, index, colors),
    lines: fittedTexts(item, h, 20),
  }));
}

/** Titles that overlap their outlined lists, with arrows between them. Without lists, they are simple boxes. */
export function procCards(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  if (roots.every((root) => root.children.length === 0)) return steps(diagram);
  // If there are many cards, they have smaller gaps and are higher, so that their lists have enough room.
  const gap = Math.min(0.1 * width, (0.25 * width) / roots.length);
  const w = share(width, roots.length, gap);
  const h = Math.min(0.8 * height, Math.max(1.1 * w, 0.3 * width));
  const [top, title, arrow] = [(height - h) / 2, 0.3 * h, 0.55 * gap];
  return eachRoot(diagram, (node, index, fill) => {
    const x = index * (w + gap);
    const stroke = lineColorOf(fill);
    const list: Rect = [x + 0.14 * w, top + 0.62 * title, 0.86 * w, h - 0.62 * title];
    return [
      { rect: list, prst: "roundRect", adjust: { adj: 10000 }, fill: "#FFFFFF", stroke },
      { rect: [x, top, 0.86 * w, title], prst: "roundRect", fill, align: "l", lines: fittedTexts(node, title, 18) },
      ...(node.children.length > 0
        ? [
            {
              rect: [list[0], top + title, list[2], h - title] as const,
              ...LIST_TEXT,
              lines: fittedBullets(node, h - title, 15, 1.6),
            },
          ]
        : []),
      ...unlessLast(diagram, index, {
        rect: [x + w + (gap - arrow) / 2, top + 0.28 * title, arrow, 0.45 * title],
        prst: "rightArrow",
        fill: dgmTint(stroke, 0.45),
      }),
    ];
  });
}

function steps(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const gap = (0.3 * width) / (1.3 * roots.length);
  const w = share(width, roots.length, gap);
  const h = Math.min(height, Math.max(0.6 * w, 0.15 * width));
  return eachRoot(diagram, (node, index, fill) => {
    const x = index * (w + gap);
    return [
      { rect: [x, (height - h) / 2, w, h], prst: "roundRect", fill, lines: wrappedTexts(node.texts, h, w) },
      ...unlessLast(diagram, index, {
        rect: centredAt(x + w + gap / 2, height / 2, 0.7 * gap, 0.8 * gap),
        prst: "rightArrow",
        fill: dgmTint(lineColorOf(fill), 0.45),
      }),
    ];
  });
}

/** Points along a rising arrow, each with its text below it. */
export function risingArrow({ roots, width, height, colors, ctx }: Diagram): DiagramBox[] {
  const w = Math.min(width, 1.6 * height);
  const h = w / 1.6;
  const [left, top] = [(width - w) / 2, (height - h) / 2];
  const column = (0.84 * w) / roots.length;
  const points = roots.flatMap<DiagramBox>((node, index) => {
    const along = (index + 0.5) / roots.length;
    const [x, y] = [left + (index + 0.4) * column, top + h * (0.28 + 0.55 * (1 - along) ** 1.6)];
    const dot = w * (0.026 + 0.03 * along);
    const text: Rect = [x, y + 0.6 * dot, column, Math.min(0.4 * h, top + h - y - 0.6 * dot)];
    const lines = wrappedTexts([...node.texts, ...bulletTexts(node)], text[3], column);
    return [
      { rect: centredAt(x, y, dot, dot), prst: "ellipse", fill: colorOf(node, index, colors), stroke: "#FFFFFF" },
      { rect: text, ...LIST_TEXT, lines },
    ];
  });
  const adjust = { adj1: 25000, adj2: 25000 };
  // The texts are partly on the arrow and partly on the page, so these may not differ much.
  const fill = mixColors(colors[0], 0.35, resolveSchemeColor("bg1", ctx.theme) ?? "#FFFFFF");
  return [{ rect: [left, top, w, h], prst: "swooshArrow", adjust, fill }, ...points];
}

/** Draws one arrow across the frame, with the items along its shaft. */
export function ruleArrow({ roots, width, height, colors }: Diagram): DiagramBox[] {
  const h = 0.9 * height;
  const head = Math.min(0.255 * width, 0.554 * h);
  const [slot, shaft] = [(width - head) / roots.length, 0.404 * h];
  return [
    {
      rect: [0, (height - h) / 2, width, h],
      prst: "rightArrow",
      adjust: { adj1: 40400, adj2: (head / Math.min(width, h)) * PERCENT_SCALE },
      fill: colorOf(roots[0], 0, colors),
    },
    ...roots.map<DiagramBox>((node, index) => ({
      rect: [index * slot, (height - shaft) / 2, slot, shaft],
      lines: plainLines(node.texts, fitSize(shaft, node.texts.length), true),
    })),
  ];
}
