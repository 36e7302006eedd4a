/** The smallest workbook that holds a chart's data: series names in row 1, categories in column A. */
import {
  CONTENT_TYPES_PATH,
  contentTypesXml,
  escapeXmlText,
  PACKAGE_RELATIONSHIPS_NS,
  RELATIONSHIP_NS,
  relationshipType,
  relsPathFor,
  SPREADSHEET_NS,
  writeZipSync,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { ChartError } from "../errors.ts";
import { MAX_COLUMNS, MAX_ROWS, worksheetColumn } from "../worksheet.ts";
import { type NewChartData, scatterCoordinates } from "./new-chart.ts";

export const SHEET_NAME = "Sheet1";
export const FIRST_SERIES_COLUMN = 2;

const MAX_CELLS = 1_000_000;
const SPREADSHEET_TYPE = "application/vnd.openxmlformats-officedocument.spreadsheetml";

const FIXED_PARTS = {
  [CONTENT_TYPES_PATH]: contentTypesXml([
    ["xl/workbook.xml", `${SPREADSHEET_TYPE}.sheet.main+xml`],
    ["xl/worksheets/sheet1.xml", `${SPREADSHEET_TYPE}.worksheet+xml`],
    ["xl/styles.xml", `${SPREADSHEET_TYPE}.styles+xml`],
  ]),
  [relsPathFor("")]: relationshipsXml({ officeDocument: "xl/workbook.xml" }),
  "xl/workbook.xml":
    `<workbook xmlns="${SPREADSHEET_NS}" xmlns:r="${RELATIONSHIP_NS}">` +
    `<sheets><sheet name="${SHEET_NAME}" sheetId="1" r:id="rId1"/></sheets></workbook>`,
  [relsPathFor("xl/workbook.xml")]: relationshipsXml({ worksheet: "worksheets/sheet1.xml", styles: "styles.xml" }),
};

/** The first id for number formats of one's own. */
const FIRST_FORMAT = 164;

/** Writes a chart's workbook. The same data always give the same bytes. Throws for data that no worksheet can hold. */
export function workbookBytes(chart: NewChartData): Uint8Array {
  const [columns, rows] = [chart.series.length + 1, chart.categories.length + 1];
  if (columns > MAX_COLUMNS || rows > MAX_ROWS) throw invalid("Chart data exceeds worksheet dimensions");
  if (columns * rows > MAX_CELLS) throw invalid(`Chart workbook exceeds ${MAX_CELLS} cells`);

  const parts = Object.entries({
    ...FIXED_PARTS,
    "xl/worksheets/sheet1.xml": worksheetXml(chart),
    "xl/styles.xml": stylesXml(chart),
  });
  const encoder = new TextEncoder();
  return writeZipSync(parts.map(([path, text]) => ({ path, bytes: encoder.encode(text), stored: true, year: 2000 })));
}

function relationshipsXml(targets: Readonly<Record<string, string>>): string {
  const entries = Object.entries(targets).map(([kind, Target], at) =>
    xmlTag("Relationship", { Id: `rId${at + 1}`, Type: relationshipType(kind), Target }),
  );
  return xmlTag("Relationships", { xmlns: PACKAGE_RELATIONSHIPS_NS }, entries.join(""));
}

/** The styles: the first for all other cells, and one for the numbers of each series. */
function stylesXml({ series }: NewChartData): string {
  const formats = series.map(({ numFmt = "General" }, at) =>
    xmlTag("numFmt", { numFmtId: FIRST_FORMAT + at, formatCode: numFmt }),
  );
  const styles = series.map((_, at) => xmlTag("xf", { numFmtId: FIRST_FORMAT + at, applyNumberFormat: 1 }));
  const content =
    xmlTag("numFmts", { count: formats.length }, formats.join("")) +
    '<fonts count="1"><font/></fonts><fills count="1"><fill><patternFill/></fill></fills>' +
    '<borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs>' +
    xmlTag("cellXfs", { count: styles.length + 1 }, `<xf/>${styles.join("")}`);
  return xmlTag("styleSheet", { xmlns: SPREADSHEET_NS }, content);
}

type CellValue = string | number | null | undefined;

function worksheetXml({ kind, categories, series }: NewChartData): string {
  const labels: readonly CellValue[] = kind === "scatter" ? scatterCoordinates(categories) : categories;
  const table: CellValue[][] = [
    ["", ...series.map(({ name }) => name ?? "")],
    ...labels.map((label, row) => [label, ...series.map(({ values }) => values[row])]),
  ];
  const rows = table.map((values, index) => {
    const cells = values.map((value, column) => {
      const style = series[column - 1]?.numFmt ? column : undefined;
      return cellXml(`${worksheetColumn(column + 1)}${index + 1}`, value, style);
    });
    return `<row r="${index + 1}">${cells.join("")}</row>`;
  });
  return `<worksheet xmlns="${SPREADSHEET_NS}"><sheetData>${rows.join("")}</sheetData></worksheet>`;
}

function cellXml(address: string, value: CellValue, style: number | undefined): string {
  if (value === undefined || value === null) return "";
  if (typeof value === "string") {
    return `<c r="${address}" t="inlineStr"><is><t xml:space="preserve">${escapeXmlText(value)}</t></is></c>`;
  }
  if (!Number.isFinite(value)) throw invalid("Chart workbook values must be finite");
  return xmlTag("c", { r: address, s: style }, `<v>${value}</v>`);
}

function invalid(message: string): ChartError {
  return new ChartError("CHART_SPEC_INVALID", message);
}
