/** Reads the looks of a deck's tables, which new ones follow. */
import { contrastRatio } from "../../../ooxml/drawing/portable.ts";
import { compact, minOf, sumOf } from "../../../shared/index.ts";
import type { RenderSlide, RenderTableCell, TableRenderNode } from "../../render/index.ts";
import { hex6, solidHex6 } from "../reading/node-colors.ts";
import { depthFirst } from "../reading/node-ids.ts";
import { wordsOf } from "../reading/node-text.ts";
import { renderedPt } from "../reading/units.ts";
import { tally } from "../tally.ts";
import type { Ground } from "./ground.ts";

interface CellLook {
  readonly fill: string;
  readonly text: string;
  readonly isBold?: boolean;
}

export interface TableLook {
  readonly header: CellLook;
  readonly body: CellLook;
  /** The cells at the start of each row, which name it. */
  readonly names?: CellLook;
  readonly band?: string;
  /** The format of the last row, if it differs from the others because it has totals. */
  readonly total?: CellLook;
  readonly lines?: { readonly color: string; readonly mode: "horizontal" | "all" | "none" };
  readonly fontSize?: number;
  /** The height of a row with one line, in ems. */
  readonly rowEms?: number;
  /** The cells whose texts and numbers are both centred: all, or those behind the names of the rows. */
  readonly centred?: "all" | "values";
}

/** The minimum contrast between a header and the rows below it, and between a grid's lines and its cells. */
const SET_OFF = 1.8;
/** The maximum height of a row in ems. */
const MAX_ROW_EMS = 5;
/**
 * The maximum number of rows. Larger tables have a small font and low rows because of their size, and not because of
 * the presentation's style.
 */
const MAX_ROWS = 10;
/** Matches a figure with its unit, as in "4.8 months". */
const FIGURE = /^\P{L}{0,3}\d/u;
/** Matches the name of a row with the sum of those above. */
export const TOTAL = /^(?:合计|总计|共计|小计|total)/i;

/**
 * The format of a table, if its header differs from its rows or it has lines around all cells. Other tables may only
 * serve to place texts. The background of cells without a fill is that of the page.
 */
export function ownTableLook(slide: RenderSlide, groundOf: (slide: RenderSlide) => Ground): TableLook | undefined {
  const tables = depthFirst(slide.nodes).flatMap((node) => (node.type === "table" ? node : []));
  const isDense = sumOf(tables.map(({ gridY }) => gridY.length - 1)) > MAX_ROWS;
  for (const table of tables) {
    const look = tableLook(table, slide, groundOf(slide));
    if (!look) continue;
    const { fontSize: _size, rowEms: _ems, ...colors } = look;
    return isDense ? colors : look;
  }
  return undefined;
}

function tableLook({ cells, gridY }: TableRenderNode, slide: RenderSlide, ground: Ground): TableLook | undefined {
  const written = cells.flatMap(({ text, fill, ...cell }) => {
    const run = text && wordsOf(text).find((each) => each.text.trim());
    const look = {
      fill: fill.kind === "none" ? (ground.color ?? "#FFFFFF") : solidHex6(fill),
      text: hex6(run?.color),
      isBold: run?.bold === true,
    };
    const isCentred = text?.lines.every(({ align }) => align === "center") === true;
    return run ? { ...cell, look, sizePx: run.fontSizePx, isFigure: FIGURE.test(run.text), isCentred } : [];
  });
  const rows = written.filter(({ row }) => row > 0);
  const hasNames = rows.some(({ col }) => col > 0);
  // Bold numbers are an emphasis, so they don't determine the format of texts.
  const told = rows
    .filter(({ col }) => col > 0 || !hasNames)
    .map(({ look, isFigure, row }) => ({ row, look: { ...look, isBold: look.isBold && !isFigure } }));
  const header = usualLook(written.filter(({ row }) => row === 0));
  const looks = gridY.slice(2).map((_, at) => usualLook(told.filter(({ row }) => row === at + 1)));
  const [first, second] = looks;
  if (!header || !first) return undefined;
  const isSetOff =
    contrastRatio(header.fill, first.fill) >= SET_OFF ||
    (header.isBold && !first.isBold && (header.fill !== first.fill || ground.isPlain));
  const lines = linesOf(rows);
  const isGrid = lines?.mode === "all" && contrastRatio(lines.color, first.fill) >= SET_OFF;
  if (!isSetOff && !isGrid) return undefined;
  const isBanded = second !== undefined && second.fill !== first.fill && areBands(looks);
  const body = isBanded ? second : first;
  const names = hasNames ? usualLook(rows.filter(({ col }) => col === 0)) : undefined;
  const [[sizePx] = []] = tally(rows.map((cell) => [cell.sizePx, 1]));
  const ems = rows.map(({ row, ...cell }) => ((gridY[row + 1] ?? 0) - (gridY[row] ?? 0)) / cell.sizePx);
  return compact({
    header,
    body,
    names: names && { ...names, fill: names.fill === first.fill ? body.fill : names.fill },
    band: isBanded ? first.fill : undefined,
    total: totalOf(rows, gridY.length - 2),
    lines,
    fontSize: sizePx && Math.round(renderedPt(sizePx, slide.scale)),
    rowEms: minOf(ems, MAX_ROW_EMS),
    centred: centredOf(rows),
  });
}

/** Tells whether every other row has the same fill. The last one may have another, since it may show totals. */
function areBands(looks: readonly (CellLook | undefined)[]): boolean {
  const bands = looks.slice(0, 2).map((look) => look?.fill);
  const isTotal = (fill: string | undefined, at: number) => at === looks.length - 1 && !bands.includes(fill);
  return looks.every((look, at) => look?.fill === bands[at % 2] || isTotal(look?.fill, at));
}

/** The look of the last row, if it is bolder than those above, or none of several has its fill. */
function totalOf(
  rows: readonly { readonly row: number; readonly look: Partial<CellLook> }[],
  lastRow: number,
): CellLook | undefined {
  const last = usualLook(rows.filter(({ row }) => row === lastRow));
  const above = rows.filter(({ row }) => row < lastRow);
  const isBolder = last?.isBold && usualLook(above)?.isBold === false;
  // The last of two rows may only have the fill of every other row.
  const isTinted = lastRow > 2 && above.every(({ look }) => look.fill !== last?.fill);
  return isBolder || isTinted ? last : undefined;
}

function usualLook(cells: readonly { readonly look: Partial<CellLook> }[]): CellLook | undefined {
  const looks = cells.map(
    ({ look: { fill, text, isBold } }) => [fill && text && `${fill} ${text} ${isBold}`, 1] as const,
  );
  const [fill, text, isBold] = tally(looks)[0]?.[0]?.split(" ") ?? [];
  return fill && text ? { fill, text, isBold: isBold === "true" } : undefined;
}

function centredOf(rows: readonly { readonly col: number; readonly isCentred: boolean }[]): TableLook["centred"] {
  const values = rows.filter(({ col }) => col > 0);
  if (rows.every(({ isCentred }) => isCentred)) return "all";
  return values.length > 0 && values.every(({ isCentred }) => isCentred) ? "values" : undefined;
}

/** The lines between a table's rows and columns. */
function linesOf(rows: readonly Pick<RenderTableCell, "borders">[]): TableLook["lines"] {
  const drawn = (sides: readonly ("l" | "t" | "r" | "b")[]) =>
    tally(rows.flatMap(({ borders }) => sides.map((side) => [hex6(borders?.[side]?.color), 1] as const)))[0]?.[0];
  const [across, down] = [drawn(["t", "b"]), drawn(["l", "r"])];
  const color = across ?? down;
  return color ? { color, mode: down ? "all" : "horizontal" } : { color: "#000000", mode: "none" };
}
