/** Tells how the letters of an element look now, also those in tables and charts, so that an agent can compare. */
import { compact, groupBy, roundTo } from "../../../shared/index.ts";
import type { ChartRenderNode, RenderNode, RenderSlide, RenderTableCell, TableRenderNode } from "../../render/index.ts";
import { statedSizePx } from "../../render/portable.ts";
import { tally } from "../tally.ts";
import { joinPresent } from "../wording.ts";
import { hex6, solidHex6 } from "./node-colors.ts";
import { nodeIndex } from "./node-ids.ts";
import { collectNodeInfos, type NodeInfo } from "./node-infos.ts";
import { isMostlyBold, layoutOf, wordsOf } from "./node-text.ts";

const MAX_SERIES = 8;
/** The most words of a column that are listed with their colours. */
const MAX_MEANINGS = 12;
const CELL_COLORS = "colours go with the words, so change them together in setTableCell:";

interface Letters {
  readonly text: string;
  readonly sizePx: number;
  readonly color: string;
}

function lettersIn(node: RenderNode): Letters[] {
  if (node.type === "table") return node.cells.flatMap(lettersInCell);
  if (node.type === "chart") return node.labels.map((label) => ({ ...label, sizePx: label.fontSizePx }));
  const layout = layoutOf(node);
  return layout ? wordsOf(layout).map((run) => ({ ...run, sizePx: statedSizePx(run) })) : [];
}

function lettersInCell({ text }: Pick<RenderTableCell, "text">): Letters[] {
  return text ? wordsOf(text).map((run) => ({ ...run, sizePx: statedSizePx(run) })) : [];
}

function colorOf(letters: readonly Letters[]): string | undefined {
  return tally(letters.map(({ color, text }) => [hex6(color), text.length]))[0]?.[0];
}

/** The distinct sizes, the largest first. */
function sizesOf(letters: readonly Letters[]): number[] {
  return [...new Set(letters.map(({ sizePx }) => roundTo(sizePx, 1)))].sort((a, b) => b - a);
}

/** The records of a page, in which tables and charts have the size and colour of their letters as well. */
export function collectLetteredInfos(slide: RenderSlide): NodeInfo[] {
  const nodes = nodeIndex(slide);
  return collectNodeInfos(slide).map((info) => {
    const node = nodes.get(info.id);
    if (node?.type !== "table" && node?.type !== "chart") return info;
    const letters = lettersIn(node);
    return compact({ ...info, fontSizePx: sizesOf(letters)[0], textColor: colorOf(letters) });
  });
}

/** Lists the sizes of an element's letters, such as those of sub-points. */
export function formatSizes({ fontSizePx, fontScale = 1 }: NodeInfo, node: RenderNode | undefined): string | undefined {
  if (fontSizePx === undefined) return undefined;
  const smaller = (node ? sizesOf(lettersIn(node)) : []).filter((size) => size < fontSizePx);
  const sizes = [fontSizePx, ...smaller].map((size) => `${size}px`).join(", ");
  // A new size would replace the one from before shrinking.
  return `font ${sizes}${fontScale < 1 ? ` (set to ${roundTo(fontSizePx / fontScale, 1)}px, shrunk to fit)` : ""}`;
}

/** Tells what isn't plain about the letters, and which colours a table or a chart has besides the usual one. */
export function formatLetters(node: RenderNode | undefined): string | undefined {
  if (node?.type === "table") return formatTable(node);
  if (node?.type === "chart") return formatSeries(node);
  const layout = layoutOf(node);
  if (!layout || wordsOf(layout).length === 0) return undefined;
  const { align = "left" } = layout.lines.find(({ runs }) => runs.length > 0) ?? {};
  return joinPresent(" ", [isMostlyBold(layout) && "bold", align !== "left" && `align ${align}`]);
}

function formatTable({ cells }: TableRenderNode): string {
  const looksOf = (row: readonly RenderTableCell[]) => {
    const fill = tally(row.map((cell) => [solidHex6(cell.fill), 1]))[0]?.[0];
    const color = colorOf(row.flatMap(lettersInCell));
    const isBold = row.some(({ text }) => text && isMostlyBold(text));
    return joinPresent(" ", [fill && `fill${fill}`, color && `text${color}`, isBold && "bold"]);
  };
  const [header, body] = [cells.filter(({ row }) => row === 0), cells.filter(({ row }) => row > 0)];
  const lastRow = body.filter(({ row }) => row === body.at(-1)?.row);
  const aligns = lastRow.map(({ text }) => text?.lines[0]?.align ?? "left");
  return joinPresent("; ", [
    looksOf(header) !== looksOf(body) && looksOf(header) && `first row ${looksOf(header)}`,
    aligns.some((align) => align !== "left") && `columns align ${aligns.join(", ")}`,
    formatCellColors(body),
  ]);
}

/**
 * Lists what has which colour in columns where that depends on the cell, such as red for "late". Colours of whole rows
 * and columns mean nothing.
 */
function formatCellColors(cells: readonly RenderTableCell[]): string | undefined {
  const looks = cells.flatMap(({ row, col, fill, text }) => {
    const letters = lettersInCell({ text });
    const words = letters.map((run) => run.text).join("");
    return words.trim() ? [{ row, col, words, fill: solidHex6(fill), text: colorOf(letters) }] : [];
  });
  const columns = [...groupBy(looks, ({ col }) => col)].flatMap(([col, column]) => {
    const told = (["fill", "text"] as const).filter((kind) => {
      const isOwn = (cell: (typeof looks)[number]) => {
        const line = looks.filter(({ row }) => row === cell.row);
        return tally(line.map((each) => [each[kind] ?? "", 1]))[0]?.[0] !== (cell[kind] ?? "");
      };
      return new Set(column.map((cell) => cell[kind])).size > 1 && column.some(isOwn);
    });
    const meanings = column.map((cell) =>
      joinPresent(" ", [JSON.stringify(cell.words), ...told.map((kind) => cell[kind] && kind + cell[kind])]),
    );
    const distinct = [...new Set(meanings)];
    return told.length > 0 ? `col ${col}: ${distinct.slice(0, MAX_MEANINGS).join(", ")}` : [];
  });
  return columns.length > 0 ? `${CELL_COLORS} ${columns.join("; ")}` : undefined;
}

function formatSeries({ swatches, bars, wedges = [], polylines, markers }: ChartRenderNode): string | undefined {
  const marks = swatches.length > 0 ? swatches : [...bars, ...wedges, ...polylines, ...markers];
  const colors = [...new Set(marks.flatMap(({ color }) => hex6(color) ?? []))].slice(0, MAX_SERIES);
  return colors.length > 0 ? `series ${colors.join(", ")}` : undefined;
}
