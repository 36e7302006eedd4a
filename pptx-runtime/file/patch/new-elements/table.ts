import { appendAttr } from "../../../../ooxml/index.ts";
import type { EmuRect, ParagraphModel, SlideModel } from "../../model/index.ts";
import { offsetXml } from "../geometry/transform.ts";
import { compileTableStyle, NEUTRAL_TABLE_STYLE } from "../tables/compile-style.ts";
import type { TableStyleSpec } from "../tables/style-spec.ts";
import { generateParagraphXml } from "../text/paragraph-xml.ts";
import { newCNvPrXml, nextCNvPrId } from "./insertion.ts";

export interface NewTableSpec {
  rows: number;
  cols: number;
  offset: EmuRect;
  /** The style. By default, it is `NEUTRAL_TABLE_STYLE`. */
  style?: TableStyleSpec;
  /** The texts, by row and then by column. */
  cells?: readonly (readonly ParagraphModel[][])[];
}

const TABLE_URI = "http://schemas.openxmlformats.org/drawingml/2006/table";

/** The XML of a table with cells of the same size. The caller inserts it and stores the definition of its style. */
export function buildTableXml(slide: SlideModel, spec: NewTableSpec): string {
  const { tblPrXml } = compileTableStyle(spec.style ?? NEUTRAL_TABLE_STYLE);
  const headers = spec.cells?.[0]?.flat() ?? [];
  const runsFromRight = headers.length > 0 && headers.every(({ rtl }) => rtl);
  const tblPr = runsFromRight ? appendAttr(tblPrXml, "rtl", 1) : tblPrXml;
  const id = nextCNvPrId(slide);
  const rows = wholeAndPositive(spec.rows);
  const cols = wholeAndPositive(spec.cols);
  const column = `<a:gridCol w="${wholeAndPositive(spec.offset.cx / cols)}"/>`;
  const rowXml = (_: unknown, row: number) => {
    const cells = Array.from({ length: cols }, (_, col) => cellXml(spec.cells?.[row]?.[col]));
    return `<a:tr h="${wholeAndPositive(spec.offset.cy / rows)}">${cells.join("")}</a:tr>`;
  };
  return (
    `<p:graphicFrame><p:nvGraphicFramePr>${newCNvPrXml(id, `Table ${id}`)}` +
    `<p:cNvGraphicFramePr><a:graphicFrameLocks noGrp="1"/></p:cNvGraphicFramePr><p:nvPr/></p:nvGraphicFramePr>` +
    `<p:xfrm>${offsetXml(spec.offset)}</p:xfrm><a:graphic><a:graphicData uri="${TABLE_URI}">` +
    `<a:tbl>${tblPr}<a:tblGrid>${column.repeat(cols)}</a:tblGrid>${Array.from({ length: rows }, rowXml).join("")}</a:tbl>` +
    "</a:graphicData></a:graphic></p:graphicFrame>"
  );
}

/** A cell without fill or borders of its own, so that the table style applies. */
function cellXml(paragraphs: readonly ParagraphModel[] = []): string {
  const text = paragraphs.map(generateParagraphXml).join("") || "<a:p/>";
  return `<a:tc><a:txBody><a:bodyPr/><a:lstStyle/>${text}</a:txBody><a:tcPr anchor="ctr"/></a:tc>`;
}

function wholeAndPositive(value: number): number {
  return Math.max(1, Math.floor(value) || 0);
}
