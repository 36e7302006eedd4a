import { afterEach, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import type { PageSetup } from "../../journal/index.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { pageMarks } from "./page-break-overlay.ts";

afterEach(() => vi.unstubAllGlobals());

const place = (name: string, column: number, row: number) =>
  `<xdr:${name}><xdr:col>${column}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`;
const SHAPE = `<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing"
  xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"><xdr:twoCellAnchor>${place("from", 2, 90)}${place("to", 5, 110)}
  <xdr:sp><xdr:nvSpPr><xdr:cNvPr id="2" name="Box"/><xdr:cNvSpPr/></xdr:nvSpPr><xdr:spPr><a:prstGeom prst="rect"/></xdr:spPr></xdr:sp>
  <xdr:clientData/></xdr:twoCellAnchor></xdr:wsDr>`;

interface Case {
  readonly setup: PageSetup;
  /** The printed area: its first column and row, and the column and row after it. */
  readonly printed: readonly number[];
  readonly automatic: readonly number[];
  readonly wanted: readonly number[];
}

test.each<Case>([
  { setup: {}, printed: [0, 0, 5, 110], automatic: [48, 96], wanted: [] },
  { setup: { rowBreaks: [10], colBreaks: [] }, printed: [0, 0, 5, 110], automatic: [58, 106], wanted: [10] },
  { setup: { printArea: "B3:B60" }, printed: [1, 2, 2, 60], automatic: [50], wanted: [] },
  { setup: { printArea: "A1:B95", printTitles: "$1:$8" }, printed: [0, 0, 2, 95], automatic: [48, 88], wanted: [] },
  { setup: { fitToPage: true }, printed: [0, 0, 5, 110], automatic: [], wanted: [] },
])("lines show the printed pages with $setup", async ({ setup, printed, automatic, wanted }) => {
  const rows = Array.from({ length: 100 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>1</v></c></row>`);
  const parts = [{ kind: "drawing", path: "xl/drawings/drawing1.xml", content: SHAPE }];
  const { sheet, state } = await openLoaded(
    smallWorkbook([{ rows: rows.join(""), after: '<drawing r:id="rId1"/>', parts }]),
  );
  state.editJournal.pageSetup.set(sheet.getSheetId(), { rowBreaks: [], colBreaks: [], ...setup });
  const [width, height] = [sheet.getColumnWidth(0), sheet.getRowHeight(0)];
  const lines = {
    rows: Array.from({ length: 200 }, (_, at) => (at + 1) * height),
    columns: Array.from({ length: 20 }, (_, at) => (at + 1) * width),
  };
  const marks = pageMarks(
    sheet,
    state,
    { gridRef: { current: undefined }, lazyWorkbookRef: { current: state } },
    lines,
  );
  expect(
    marks.printed.map(({ left, top, ...size }) => [
      left / width,
      top / height,
      (left + size.width) / width,
      (top + size.height) / height,
    ]),
  ).toEqual([printed]);
  expect(marks.automatic.map(({ top }) => top / height)).toEqual(automatic);
  expect(marks.wanted.map(({ top }) => top / height)).toEqual(wanted);
});
