/** Gives tables that agents draw without a style the deck's looks, as `buildTableBlockOps` does. */
import { contrastRatio } from "../../../ooxml/drawing/portable.ts";
import { EMU_PER_PX, isRecord, mapValues } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { buildTableBlockOps } from "../blocks/data-blocks.ts";
import { emuBox } from "../node-ops.ts";
import type { PageLook } from "./open-looks.ts";
import { boxOf, runsOf, textOf } from "./sent-texts.ts";

const READABLE = 4.5;

/** `op` and the result are in pixels of the page. */
export function inDeckTable(op: OpRecord, { card: _, ...house }: PageLook, page: RenderSlide): OpRecord {
  const box = boxOf(op);
  const sent: unknown[][] = Array.isArray(op.cells) ? op.cells.filter(Array.isArray) : [];
  const texts = sent.map((row) => row.map(textOf));
  const [headers = [], ...rows] = texts;
  const isWhole = headers.length > 0 && texts.length === op.rows && texts.every(({ length }) => length === op.cols);
  if (op.op !== "addTable" || op.style !== undefined || op.styleName !== undefined || !box || !isWhole) return op;

  const { widthPx, heightPx, scale } = page;
  const region = { x: box.x / widthPx, y: box.y / heightPx, w: box.w / widthPx, h: box.h / heightPx };
  const size = emuBox(page, { x: 0, y: 0, w: widthPx, h: heightPx });
  const [table] = buildTableBlockOps(size, 0, region, { headers, rows }, house);
  if (!table) return op;
  const px = (emu: unknown) => (Number(emu) * scale) / EMU_PER_PX;
  const inPx = (lengths: unknown) => (Array.isArray(lengths) ? lengths.map(px) : []);
  const grounds = [house.table.header.fill, house.table.body.fill];
  const cells = Array.isArray(table.cells) ? table.cells : [];
  return {
    ...op,
    cells: sent.map((row, at) => row.map((cell, col) => styledCell(cell, cells[at][col], grounds[Math.min(at, 1)]))),
    style: table.style,
    offset: isRecord(table.offset) ? mapValues(table.offset, px) : op.offset,
    colWidths: inPx(table.colWidths),
    rowHeights: inPx(table.rowHeights),
  };
}

/** Restyles a cell. Bold and italic text stays, and so do colours that can be read on the cell's fill. */
function styledCell(sent: unknown, [pattern]: readonly unknown[], ground = "#FFFFFF"): unknown {
  const [look = {}] = runsOf(pattern);
  const { text: _, fontSize: fontSizePt, ...usual } = look;
  const isReadable = (color: unknown) => typeof color === "string" && contrastRatio(color, ground) >= READABLE;
  const { runs: _runs, ...format } = isRecord(pattern) ? pattern : {};
  return (Array.isArray(sent) ? sent : []).map((paragraph) => ({
    ...format,
    ...(isRecord(paragraph) && paragraph),
    runs: runsOf(paragraph).map(({ fontSize: _size, fontSizePt: _points, fontFamily: _font, color, ...run }) => ({
      ...usual,
      fontSizePt,
      ...run,
      ...(isReadable(color) && { color }),
    })),
  }));
}
