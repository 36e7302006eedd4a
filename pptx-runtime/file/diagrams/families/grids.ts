/** Layouts that fill the frame with a grid of equal cells. */
import { centredAt, DARK_TEXT, type DiagramBox, type Rect } from "../boxes.ts";
import { dgmTint } from "../colors.ts";
import {
  bulletTexts,
  dgmBulletLines,
  fitSizeW,
  fittedBullets,
  fittedTexts,
  plainLines,
  wrappedTexts,
} from "../text-fit.ts";
import {
  changed,
  colorOf,
  type Diagram,
  eachRoot,
  extent,
  headAndItems,
  LIST_TEXT,
  lineColorOf,
  tinted,
} from "./family.ts";

interface GridStyle {
  /** The gap and `aspect`, the cell's height, are relative to the cell's width. */
  readonly gap: number;
  readonly aspect: number;
  /** The part of the frame's height that the grid can use. */
  readonly usable: number;
  readonly centreLastRow: boolean;
}

/** The cells of a centred grid, with the number of columns that makes the cells widest. */
function widestGrid({ roots, width, height }: Diagram, style: GridStyle): (index: number) => Rect {
  const count = roots.length;
  const widthWith = (columns: number) =>
    Math.min(
      width / extent(1, columns, style.gap),
      (style.usable * height) / extent(style.aspect, Math.ceil(count / columns), style.gap),
    );
  let columns = 1;
  for (let candidate = 2; candidate <= count; candidate++) {
    if (widthWith(candidate) > widthWith(columns)) columns = candidate;
  }

  const w = widthWith(columns);
  const [h, gap] = [style.aspect * w, style.gap * w];
  const top = (height - extent(h, Math.ceil(count / columns), gap)) / 2;
  return (index) => {
    const row = Math.floor(index / columns);
    const inRow = style.centreLastRow ? Math.min(columns, count - row * columns) : columns;
    return [(width - extent(w, inRow, gap)) / 2 + (index % columns) * (w + gap), top + row * (h + gap), w, h];
  };
}

export function flatGrid(diagram: Diagram): DiagramBox[] {
  const cellOf = widestGrid(diagram, { gap: 0.115, aspect: 0.6, usable: 0.98, centreLastRow: true });
  return eachRoot(diagram, (node, index, fill) => {
    const rect = cellOf(index);
    const [, , w, h] = rect;
    return { rect, fill, lines: wrappedTexts(node.texts, 0.5 * h, w) };
  });
}

export function blocks(diagram: Diagram): DiagramBox[] {
  const cellOf = widestGrid(diagram, { gap: 0.115, aspect: 0.62, usable: 0.98, centreLastRow: true });
  return eachRoot(diagram, (node, index, fill) => {
    const rect = cellOf(index);
    const [, , w, h] = rect;
    const size = fitSizeW(h, w, [...node.texts, ...bulletTexts(node)]);
    return { rect, fill, align: "l", lines: [...plainLines(node.texts, size), ...dgmBulletLines(node, 0.8 * size)] };
  });
}

/** Four quarters, and a box over the middle for what they have in common. */
export function quarters(diagram: Diagram): DiagramBox[] {
  const { width, height, colors } = diagram;
  const [head, items] = headAndItems(diagram);
  const [w, h] = [width / 2, height / 2];
  const cells = items.slice(0, 4).map((item, index): DiagramBox => {
    const rect = changed(item, [(index % 2) * w, Math.floor(index / 2) * h, w, h]);
    // The box in the middle covers a corner of each quarter.
    const covered = 0.25 * rect[3];
    return {
      rect,
      fill: colorOf(item, index, colors),
      stroke: "#FFFFFF",
      insets: index < 2 ? [0, covered] : [covered, 0],
      lines: wrappedTexts(item.texts, 0.7 * h, w),
    };
  });
  const middle = changed(head, centredAt(w, h, 0.3 * width, 0.25 * height));
  const lines = wrappedTexts(head.texts, middle[3], middle[2]);
  const fill = tinted(colorOf(head, 0, colors), 0.4);
  return [...cells, { rect: middle, prst: "roundRect", fill, stroke: "#FFFFFF", textColor: DARK_TEXT, lines }];
}

/** An outlined list above a footer with a title and a round badge. */
export function cards(diagram: Diagram): DiagramBox[] {
  const cellOf = widestGrid(diagram, { gap: 0.14, aspect: 1.05, usable: 0.96, centreLastRow: false });
  return eachRoot(diagram, (node, index, fill) => {
    const [x, y, w, h] = cellOf(index);
    const stroke = lineColorOf(fill);
    const footer = 0.28 * h;
    const body = h - footer;
    const radius = 0.55 * footer;
    const badge: Rect = [x + w - 1.6 * radius, y + body - 0.45 * radius, 2 * radius, 2 * radius];
    return [
      { rect: [x, y, w, body], stroke, ...LIST_TEXT, lines: fittedBullets(node, body, 14, 2) },
      { rect: [x, y + body, w, footer], fill, align: "l", lines: fittedTexts(node, footer, 12) },
      { rect: badge, prst: "ellipse", fill: dgmTint(stroke, 0.35) },
    ];
  });
}
