/** Reads an `a:tc`. The format from its style is copied, since each cell is edited separately. */

import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, deepCopy, unlessEmpty } from "../../../../shared/index.ts";
import { parseFill } from "../drawing/fill.ts";
import { parseLine } from "../drawing/stroke.ts";
import type { SlideParseContext } from "../records/context.ts";
import type { CellBorders, TableCellModel } from "../records/elements.ts";
import type { TextBodyModel } from "../records/text.ts";
import { ANCHOR_MAP, DEFAULT_BODY_INSETS, verticalText } from "../text/body-properties.ts";
import { parseTextBody } from "../text/text-body.ts";
import type { TablePartStyle } from "./table-style.ts";

const BORDER_TAGS = [
  ["l", "a:lnL"],
  ["r", "a:lnR"],
  ["t", "a:lnT"],
  ["b", "a:lnB"],
] as const;

export function parseTableCell(
  tc: XmlElement,
  ctx: SlideParseContext,
  part: TablePartStyle,
  styleBorders: CellBorders,
): TableCellModel {
  const tcPr = tc.child("a:tcPr");
  const txBody = tc.given("a:txBody");
  const lineOf = (tag: string) => parseLine(tcPr?.child(tag), ctx) ?? undefined;
  const fill = parseFill(tcPr, ctx) ?? deepCopy(part.fill);
  return compact({
    text: txBody && parseCellText(txBody, tcPr, ctx, part),
    fill: fill?.type === "none" ? undefined : fill,
    borders: parseBorders(tcPr, ctx, styleBorders),
    diagonals: unlessEmpty(compact({ down: lineOf("a:lnTlToBr"), up: lineOf("a:lnBlToTr") })),
    ...parseCellSpans(tc),
  });
}

export function parseCellSpans(tc: XmlElement): Pick<TableCellModel, "gridSpan" | "rowSpan" | "merged"> {
  const span = (name: string) => {
    const count = tc.int(name) ?? 1;
    return count > 1 ? count : undefined;
  };
  const merged = tc.attr("hMerge") === "1" || tc.attr("vMerge") === "1";
  return { gridSpan: span("gridSpan"), rowSpan: span("rowSpan"), merged: merged || undefined };
}

/**
 * Reads the text. Anchor, direction and margins come from the cell and not from its `a:bodyPr`, and there is no text
 * style from the master.
 */
function parseCellText(
  txBody: XmlElement,
  tcPr: XmlElement | undefined,
  ctx: SlideParseContext,
  { bold, textColor }: TablePartStyle,
): TextBodyModel {
  const chain = bold || textColor ? [{ levels: [], all: compact({ bold, color: textColor }) }] : [];
  const body = parseTextBody(txBody, ctx, chain);
  body.anchor = ANCHOR_MAP.get(tcPr?.attr("anchor")) ?? "top";
  if (tcPr?.flag("anchorCtr")) body.isCentered = true;
  const vert = verticalText(tcPr?.attr("vert"));
  if (vert) body.vert = vert;
  else delete body.vert;
  body.insets = {
    l: tcPr?.int("marL") ?? DEFAULT_BODY_INSETS.l,
    t: tcPr?.int("marT") ?? DEFAULT_BODY_INSETS.t,
    r: tcPr?.int("marR") ?? DEFAULT_BODY_INSETS.r,
    b: tcPr?.int("marB") ?? DEFAULT_BODY_INSETS.b,
  };
  return body;
}

/** Reads the borders. A side that is switched off has no border from the style either. */
function parseBorders(
  tcPr: XmlElement | undefined,
  ctx: SlideParseContext,
  styleBorders: CellBorders,
): CellBorders | undefined {
  let borders: CellBorders | undefined;
  for (const [side, tag] of BORDER_TAGS) {
    const own = parseLine(tcPr?.child(tag), ctx);
    const styled = styleBorders[side];
    const border = own === undefined && styled ? { ...styled, fill: { ...styled.fill } } : own;
    if (border) borders = { ...borders, [side]: border };
  }
  return borders;
}
