/** Makes random edits, and checks that the saved file has the totals that were displayed. */
import { IUndoRedoService } from "@univerjs/core";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { afterEach, describe, expect, it, vi } from "vitest";
import { cellAddress } from "../../../shared/workbook/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../loader/testing/open-loaded.ts";
import { createTestHost } from "../testing/host.ts";
import { compareEdited, compareHeld, editAtRandom, openComputed, recompute } from "./testing/edit-and-compare.ts";
import { randomEdits } from "./testing/random-edits.ts";
import { editRealWorkbook, REAL_WORKBOOKS } from "./testing/real-workbooks.ts";
import { savesOf } from "./testing/save-as-people-do.ts";
import type { Results } from "./testing/shown-results.ts";

afterEach(() => vi.unstubAllGlobals());

const text = (cell: string, value: string) => `<c r="${cell}" t="str"><v>${value}</v></c>`;
const formula = (cell: string, value: string) => `<c r="${cell}"><f>${value}</f></c>`;

function salesBook(): Uint8Array {
  const lines = [4, 5, 6, 7].map(
    (row) =>
      `<row r="${row}">${text(`A${row}`, `i${row}`)}<c r="B${row}"><v>${row * row * 7}</v></c>
      ${formula(`C${row}`, `B${row}*2`)}${formula(`E${row}`, `E${row - 1}+$B$4*C${row}`)}</row>`,
  );
  const table = `<table xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" id="1" name="Sales" displayName="Sales"
    ref="A3:C7"><tableColumns count="3"><tableColumn id="1" name="Item"/><tableColumn id="2" name="Amount"/>
    <tableColumn id="3" name="Twice"/></tableColumns>
    <tableStyleInfo name="TableStyleMedium2" showRowStripes="1"/></table>`;
  const sales = {
    name: "Data",
    rows: `<row r="1">${formula("A1", "SUM(Sales[Amount])")}${formula("B1", "SUM(B4:B7)+COUNT(Sales)")}${formula("E1", "A1-B1")}</row>
      <row r="3">${text("A3", "Item")}${text("B3", "Amount")}${text("C3", "Twice")}</row>${lines.join("")}
      <row r="9">${formula("B9", "SUBTOTAL(9,B4:B7)")}${formula("C9", "AVERAGE(C4:C7)")}</row>`,
    after: '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>',
    parts: [{ kind: "table", path: "xl/tables/table1.xml", content: table }],
  };
  const other = `<row r="1">${formula("A1", "Data!B5+SUM(Data!B4:C7)")}${formula("B1", "A1*2")}</row>
    <row r="2">${formula("A2", 'VLOOKUP("i6",Data!A4:C7,2,FALSE)')}${formula("B2", "SUM(Amounts)/2")}</row>`;
  const arrays = `<row r="4"><c r="A4" cm="1"><f t="array" ref="A4:A6">_xlfn._xlws.FILTER(Data!A4:A7,Data!B4:B7&gt;150)</f><v>i5</v></c>
    <c r="C4"><f t="array" ref="C4:C6">Data!B4:B6*10</f><v>1120</v></c></row>`;
  const after = '<definedNames><definedName name="Amounts">Data!$B$4:$B$7</definedName></definedNames>';
  return smallWorkbook([sales, { name: "Other", rows: other + arrays }], { after });
}

it("after random edits, the saved file has the same content and results as the page", async () => {
  for (let seed = 1; seed <= 12; seed += 1) {
    const checkpoints = await editAtRandom({ bytes: salesBook(), seed, edits: 20, every: 5 });
    const computed: Results[] = [];
    for (const { saved } of checkpoints) computed.push(await recompute(saved));
    expect(compareEdited(checkpoints, computed), `seed ${seed}`).toBeUndefined();
    expect(await compareHeld(checkpoints), `seed ${seed}`).toBeUndefined();
  }
});

/** A workbook without tables, since a save adds missing headings to a table. */
function listBook(): Uint8Array {
  const rows = [1, 2, 3, 4, 5, 6, 7, 8].map(
    (row) =>
      `<row r="${row}">${text(`A${row}`, `i${row}`)}<c r="B${row}"><v>${row * 7}</v></c>
      ${formula(`C${row}`, `B${row}*2`)}${formula(`D${row}`, `C${row}+B${row}`)}</row>`,
  );
  const sums = `<row r="1">${formula("A1", "SUM(Data!B1:B8)")}<c r="B1"><v>5</v></c></row>`;
  return smallWorkbook([
    { name: "Data", rows: rows.join("") },
    { name: "Sums", rows: sums },
  ]);
}

/**
 * The contents of all cells without the results of formulas. References are normalised, because the file can have
 * another spelling of them.
 */
function contentsOf(workbook: FWorkbook) {
  return workbook.getSheets().map((sheet) => {
    const cells: Record<string, unknown> = {};
    sheet
      .getSheet()
      .getCellMatrix()
      .forValue((row, column, cell) => {
        const formula = sheet.getRange(row, column).getFormula();
        const plain = formula.replace(/\w+!#REF!/g, "#REF!").replace(/([A-Z]+\d+):\1(?!\d)/g, "$1");
        const content = plain || cell?.v;
        if (content === undefined || content === null || content === "") return;
        const { bl = 0, n, bg } = sheet.getSheet().getComposedCellStyle(row, column);
        cells[cellAddress(row, column)] = [content, bl, n?.pattern || "General", bg?.rgb?.toUpperCase() ?? ""];
      });
    return [sheet.getSheetName(), cells];
  });
}

it.each([1, 5, 8, 13, 21, 34])(
  "the file has the content of the page, also after undoing edits from before earlier saves (%i)",
  async (seed) => {
    const bytes = listBook();
    const host = await createTestHost({ bytes, name: "a.xlsx" });
    const book = await openComputed(bytes, host.opened);
    const save = savesOf(host, book);
    const hand = randomEdits(book.runtime.api, book.workbook, seed);
    const done: string[] = [];
    for (let round = 0; round < 5; round += 1) {
      for (let edit = 0; edit < 3; edit += 1) done.push(await hand.next());
      const [back, again] = [(seed + 4 * round) % 9, (seed + 3 * round) % 9];
      for (let step = 0; step < back; step += 1) await book.workbook.undo();
      for (let step = 0; step < again; step += 1) await book.workbook.redo();
      await save();
      done.push(`undo ${back} steps, redo ${again}, and save`);
      const reopened = await openLoaded(host.saved.at(-1) ?? bytes);
      expect(contentsOf(reopened.workbook), done.join("\n")).toEqual(contentsOf(book.workbook));
      reopened.runtime.univer.dispose();
    }
    book.runtime.univer.dispose();
  },
);

it.each([1, 2, 3, 4, 5, 6])("undo reverts each random edit completely, and redo repeats it (%i)", async (seed) => {
  const { runtime, workbook } = await openComputed(listBook());
  const history = runtime.univer.__getInjector().get(IUndoRedoService);
  const hand = randomEdits(runtime.api, workbook, seed);
  const look = () => [
    contentsOf(workbook),
    workbook.getSheets().map((sheet) => {
      const model = sheet.getSheet();
      const merges = sheet.getMergedRanges().map((range) => range.getA1Notation());
      // The rows that a filter hides are computed again.
      const hidden = Array.from({ length: 40 }, (_, row) => model.getRowManager().getRowRawVisible(row));
      return [merges.sort(), hidden];
    }),
  ];
  for (let count = 0; count < 40; count += 1) {
    const [before, last] = [look(), history.pitchTopUndoElement()];
    const done = await hand.next();
    if (done.includes("undo")) continue;
    const after = look();
    let steps = 0;
    for (; history.pitchTopUndoElement() !== last; steps += 1) await workbook.undo();
    expect(look(), `undo: ${done}`).toEqual(before);
    for (; steps > 0; steps -= 1) await workbook.redo();
    expect(look(), `redo: ${done}`).toEqual(after);
  }
  runtime.univer.dispose();
});

describe.skipIf(REAL_WORKBOOKS.length === 0)("real workbooks, computed by LibreOffice", () => {
  it.each(REAL_WORKBOOKS)("%s", { timeout: 3_600_000 }, async (name) => {
    expect(await editRealWorkbook(name)).toEqual([]);
  });
});
