import type { EmuRect, SlideModel } from "../../model/index.ts";
import { compileTableStyle, NEUTRAL_TABLE_STYLE } from "../tables/compile-style.ts";
import type { TableStyleSpec } from "../tables/style-spec.ts";
import { newCNvPrXml, nextCNvPrId, offsetXml } from "./insertion.ts";

export interface NewTableSpec {
  rows: number;
  cols: number;
  offset: EmuRect;
  /** `NEUTRAL_TABLE_STYLE` when absent. */
  style?: TableStyleSpec;
}

const TABLE_URI = "http://schemas.openxmlformats.org/drawingml/2006/table";
/** Without fill or borders of its own, so that the table style paints it. */
const EMPTY_CELL = '<a:tc><a:txBody><a:bodyPr/><a:lstStyle/><a:p/></a:txBody><a:tcPr anchor="ctr"/></a:tc>';

/** The frame of an empty table of equal cells. The caller inserts it and stores its style's definition. */
export function buildTableXml(slide: SlideModel, spec: NewTableSpec): string {
  const { tblPrXml } = compileTableStyle(spec.style ?? NEUTRAL_TABLE_STYLE);
  const id = nextCNvPrId(slide);
  const rows = wholeAndPositive(spec.rows);
  const cols = wholeAndPositive(spec.cols);
  const column = `<a:gridCol w="${wholeAndPositive(spec.offset.cx / cols)}"/>`;
  const row = `<a:tr h="${wholeAndPositive(spec.offset.cy / rows)}">${EMPTY_CELL.repeat(cols)}</a:tr>`;
  return (
    `<p:graphicFrame><p:nvGraphicFramePr>${newCNvPrXml(id, `Table ${id}`)}` +
    `<p:cNvGraphicFramePr><a:graphicFrameLocks noGrp="1"/></p:cNvGraphicFramePr><p:nvPr/></p:nvGraphicFramePr>` +
    `<p:xfrm>${offsetXml(spec.offset)}</p:xfrm><a:graphic><a:graphicData uri="${TABLE_URI}">` +
    `<a:tbl>${tblPrXml}<a:tblGrid>${column.repeat(cols)}</a:tblGrid>${row.repeat(rows)}</a:tbl>` +
    "</a:graphicData></a:graphic></p:graphicFrame>"
  );
}

function wholeAndPositive(value: number): number {
  return Math.max(1, Math.floor(value) || 0);
}
