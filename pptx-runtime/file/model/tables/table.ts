/** Reads an `a:tbl` with its style. The properties of cells have priority. */

import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import { parseFill } from "../drawing/fill.ts";
import { themeFill } from "../drawing/style-refs.ts";
import { parseXfrm } from "../drawing/transform.ts";
import { uid } from "../element-identity.ts";
import type { SlideParseContext } from "../records/context.ts";
import type { ElementAnchor, TableElement } from "../records/elements.ts";
import type { FillModel } from "../records/paint.ts";
import { parseCellSpans, parseTableCell } from "./cell.ts";
import { tableRowGridCols } from "./grid-columns.ts";
import { resolveTableStyle } from "./resolve-style.ts";
import { cellPartStyle, cellStyleBorders, type TableStyleFlags, type TableStyleModel } from "./table-style.ts";

/** Reads a table. Undefined if it has no columns or rows. */
export function parseTable(
  frame: XmlElement,
  tbl: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideParseContext,
): TableElement | undefined {
  const columns = tbl.child("a:tblGrid")?.all("a:gridCol") ?? [];
  const rows = tbl.all("a:tr");
  if (columns.length === 0 || rows.length === 0) return undefined;

  const tblPr = tbl.child("a:tblPr");
  const styleId = tblPr?.child("a:tableStyleId")?.text || undefined;
  const style = resolveTableStyle(styleId, ctx.tableStyles, ctx.theme) ?? {};
  const flags = parseStyleFlags(tblPr);
  const parseRow = (tr: XmlElement, r: number) => {
    const cells = tr.all("a:tc");
    const gridColumns = tableRowGridCols(cells.map(parseCellSpans));
    return cells.map((tc, i) => {
      const place = { r, c: gridColumns[i] ?? i, nRows: rows.length, nCols: columns.length };
      return parseTableCell(tc, ctx, cellPartStyle(style, flags, place), cellStyleBorders(style, flags, place));
    });
  };
  return compact<TableElement>({
    id: uid("tbl"),
    type: "table",
    anchor,
    transform: parseXfrm(frame.child("p:xfrm")),
    name: frame.at("p:nvGraphicFramePr", "p:cNvPr")?.attr("name"),
    colWidths: columns.map((column) => column.int("w") ?? 0),
    rowHeights: rows.map((row) => row.int("h") ?? 0),
    rows: rows.map(parseRow),
    styleId,
    styleIsCustom: styleId === undefined ? undefined : Boolean(ctx.tableStyles?.includes(`styleId="${styleId}"`)),
    styleFlags: { firstRow: flags.firstRow, bandRow: flags.bandRow },
    rtl: tblPr?.flag("rtl") || undefined,
    bgFill: background(tblPr, style, ctx),
  });
}

function parseStyleFlags(tblPr: XmlElement | undefined): TableStyleFlags {
  const isOn = (name: keyof TableStyleFlags) => tblPr?.attr(name) === "1";
  return {
    firstRow: isOn("firstRow"),
    lastRow: isOn("lastRow"),
    firstCol: isOn("firstCol"),
    lastCol: isOn("lastCol"),
    bandRow: isOn("bandRow"),
    bandCol: isOn("bandCol"),
  };
}

/** The background of the table, or else that of its style. */
function background(
  tblPr: XmlElement | undefined,
  { tblBg, tblBgRef }: TableStyleModel,
  ctx: SlideParseContext,
): FillModel | undefined {
  const fill = parseFill(tblPr, ctx) ?? tblBg ?? (tblBgRef && themeFill(tblBgRef.idx, tblBgRef.phClr, ctx));
  return fill?.type === "none" ? undefined : fill;
}
