/** Converts separated text to a workbook with one sheet. Its fields are never formulas. */
import {
  escapeXmlText,
  RELATIONSHIP_NS,
  relationshipsXml,
  relationshipType,
  SPREADSHEET_NS,
  writeZip,
  XML_DECLARATION,
  xmlTag,
} from "../../../ooxml/index.ts";
import { cellAddress, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW, MAX_CELL_TEXT } from "../../../shared/workbook/index.ts";
import { WorkbookError } from "../package/index.ts";
import { GENERAL, numberOf, SHORT_DATE } from "./field-numbers.ts";
import { FittedColumns, type SeenField } from "./fitted-columns.ts";
import { separatedRows } from "./separated-text.ts";

const OWN_FORMATS: ReadonlyMap<string, number> = new Map([
  [GENERAL, 0],
  [SHORT_DATE, 14],
]);
const FIRST_FORMAT_ID = 164;

function textXml(field: string, address: string): string {
  return `<c r="${address}" t="inlineStr"><is><t xml:space="preserve">${escapeXmlText(field.replace(/_(?=x[0-9A-Fa-f]{4}_)/g, "_x005F_"))}</t></is></c>`;
}

const PLAIN = 'numFmtId="0" fontId="0" fillId="0" borderId="0"';

function stylesXml(formats: readonly string[]): string {
  const own = formats.slice(OWN_FORMATS.size);
  const listed = own.map((formatCode, at) => xmlTag("numFmt", { numFmtId: FIRST_FORMAT_ID + at, formatCode }));
  const ids = [...OWN_FORMATS.values(), ...own.map((_, at) => FIRST_FORMAT_ID + at)];
  return [
    own.length > 0 ? `<numFmts count="${own.length}">${listed.join("")}</numFmts>` : "",
    '<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts>',
    '<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>',
    `<borders count="1"><border/></borders><cellStyleXfs count="1"><xf ${PLAIN}/></cellStyleXfs>`,
    `<cellXfs count="${ids.length}"><xf ${PLAIN} xfId="0"/>`,
    ...ids.slice(1).map((id) => `<xf ${PLAIN.replace("0", String(id))} xfId="0" applyNumberFormat="1"/>`),
    "</cellXfs>",
    // Without this style, other programs use a different font for empty cells.
    '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
  ].join("");
}

function columnsXml(fitted: FittedColumns): string {
  const columns = Array.from(fitted.widths(), ([column, width]) =>
    xmlTag("col", { min: column + 1, max: column + 1, width, customWidth: 1 }),
  );
  return columns.length > 0 ? `<cols>${columns.join("")}</cols>` : "";
}

export function convertCsv(bytes: Uint8Array, maxLines = Number.POSITIVE_INFINITY): Promise<Uint8Array> {
  const rows: string[] = [];
  const formats = [...OWN_FORMATS.keys()];
  const fitted = new FittedColumns();
  const styleOf = (format: string) => {
    const known = formats.indexOf(format);
    return known < 0 ? formats.push(format) - 1 : known;
  };
  for (const fields of separatedRows(bytes)) {
    const row = rows.length;
    if (row >= maxLines) break;
    if (
      row > FORMULA_MAX_ROW ||
      fields.length > FORMULA_MAX_COLUMN + 1 ||
      fields.some(({ length }) => length > MAX_CELL_TEXT)
    )
      throw new WorkbookError("XLSX_UNSAFE", `Line ${row + 1} of the file doesn't fit into a sheet.`);
    const seen: SeenField[] = [];
    const cells = fields.map((field, column) => {
      const number = field === "" ? undefined : numberOf(field);
      if (!fitted.isDone) seen.push({ text: field, number });
      if (field === "") return "";
      const address = cellAddress(row, column);
      if (!number) return textXml(field, address);
      const style = styleOf(number.pattern);
      return `<c r="${address}"${style > 0 ? ` s="${style}"` : ""}><v>${number.value}</v></c>`;
    });
    if (!fitted.isDone) fitted.addRow(seen);
    rows.push(`<row r="${row + 1}">${cells.join("")}</row>`);
  }
  const part = (name: string, content: string) =>
    `${XML_DECLARATION}<${name} xmlns="${SPREADSHEET_NS}" xmlns:r="${RELATIONSHIP_NS}">${content}</${name}>`;
  const link = (kind: string, target: string) => ({ type: relationshipType(kind), target });
  const typed = (path: string, type: string) =>
    xmlTag("Override", {
      PartName: `/xl/${path}`,
      ContentType: `application/vnd.openxmlformats-officedocument.spreadsheetml.${type}+xml`,
    });
  const types = [
    xmlTag("Default", { Extension: "rels", ContentType: "application/vnd.openxmlformats-package.relationships+xml" }),
    typed("workbook.xml", "sheet.main"),
    typed("worksheets/sheet1.xml", "worksheet"),
    typed("styles.xml", "styles"),
  ];
  const parts = {
    "[Content_Types].xml": `${XML_DECLARATION}<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">${types.join("")}</Types>`,
    "_rels/.rels": relationshipsXml([link("officeDocument", "xl/workbook.xml")]),
    "xl/workbook.xml": part("workbook", '<sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets>'),
    "xl/_rels/workbook.xml.rels": relationshipsXml([
      link("worksheet", "worksheets/sheet1.xml"),
      link("styles", "styles.xml"),
    ]),
    "xl/worksheets/sheet1.xml": part("worksheet", `${columnsXml(fitted)}<sheetData>${rows.join("")}</sheetData>`),
    "xl/styles.xml": part("styleSheet", stylesXml(formats)),
  };
  return writeZip(Object.entries(parts).map(([path, xml]) => ({ path, bytes: Buffer.from(xml) })));
}

/** Creates a workbook from a text. A text without any line results in an empty sheet. */
export function blankWorkbook(): Promise<Uint8Array> {
  return convertCsv(new Uint8Array());
}
