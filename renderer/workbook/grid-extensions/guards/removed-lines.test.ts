import { afterEach, expect, test, vi } from "vitest";
import { cellsOf, sheetXml } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { installFormulaEngine } from "../../formulas/engine/install.ts";
import { type Disposer, inReverse } from "../../grid/index.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { installRemovedLines } from "./removed-lines.ts";

afterEach(() => vi.unstubAllGlobals());

test("whatever has a range follows the rows that a filter shows, and those alone, when they go", async () => {
  const filter = '<autoFilter ref="A1:B10"><filterColumn colId="0"><filters><filter val="1"/></filters></filterColumn>';
  const rule = '<cfRule type="expression" dxfId="0" priority="1"><formula>$A2&gt;5</formula></cfRule>';
  const list = '<dataValidation type="list" sqref="B5:B10"><formula1>$H$2:$H$10</formula1></dataValidation>';
  const after = `${filter}</autoFilter><mergeCells count="2"><mergeCell ref="D2:D9"/><mergeCell ref="E8:F9"/></mergeCells>
    <conditionalFormatting sqref="A2:B10">${rule}</conditionalFormatting>
    <dataValidations count="1">${list}</dataValidations><hyperlinks><hyperlink ref="A8" location="A1"/></hyperlinks>`;
  const rows = Array.from({ length: 12 }, (_, at) => {
    const isHidden = [3, 5, 6].includes(at + 1);
    const sum = at === 11 ? '<c r="C12"><f>SUM(B2:B10)</f></c>' : "";
    const cells = `<c r="A${at + 1}"><v>${isHidden ? 0 : 1}</v></c><c r="B${at + 1}"><v>${at + 1}</v></c>${sum}`;
    return `<row r="${at + 1}"${isHidden ? ' hidden="1"' : ""}>${cells}</row>`;
  });
  const disposers: Disposer[] = [];
  const { runtime, sheet, save } = await openLoaded(smallWorkbook([{ rows: rows.join(""), after }]), (grid, ref) => {
    disposers.push(installFormulaEngine(grid, ref));
  });
  disposers.push(installRemovedLines(runtime));
  const seen = async () => {
    const saved = await save();
    const places = [...sheetXml(saved).matchAll(/ (?:sq)?ref="([^"]+)"|<(?:formula1?|f)>([^<]+)/g)];
    const cells = cellsOf(saved);
    const left = Array.from({ length: 12 }, (_, at) => cells[`B${at + 1}`] ?? "").join(" ");
    return `${left.trim()}: ${places.map(([, area, formula]) => area ?? formula).join(" ")}`;
  };
  const before = await seen();
  // Rows 2, 4 and 7.
  sheet.deleteRows(1, 6);
  const after7 = "1 3 5 6 8 9 10 11 12: SUM(B2:B7) A1:B7 D2:D6 E5:F6 A2:B7 $A2&gt;5 B3:B7 $H$2:$H$7 A5";
  expect(await seen()).toBe(after7);
  await runtime.api.undo();
  expect(await seen()).toBe(before);
  await runtime.api.redo();
  expect(await seen()).toBe(after7);
  inReverse(disposers)();
  runtime.univer.dispose();
});
