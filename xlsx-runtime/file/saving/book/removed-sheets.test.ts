import { expect, test } from "vitest";
import { payloadOf } from "../../../testing/saves.ts";
import { smallWorkbook } from "../../../testing/small-workbook.ts";
import { openWorkbookBytes } from "../../open.ts";
import { saveWorkbookFile } from "../save.ts";

test("a removed sheet is kept until it is restored in the file, also under another id", async () => {
  const opened = await openWorkbookBytes(smallWorkbook([{ name: "One" }, { name: "Two" }]), "a.xlsx");
  const [, sheet] = opened.file.sheets;
  const sheetId = sheet?.id ?? "";
  const remove = { kind: "remove-sheet", sheetId } as const;
  const without = await saveWorkbookFile(opened, payloadOf({ sheetOps: [remove], sheetOrder: ["sheet-1"] }));
  expect([...without.former.sheets.keys()]).toEqual([sheetId]);
  const next = await openWorkbookBytes(without.bytes, "a.xlsx", { former: without.former });
  const restore = { kind: "restore-sheet", sheetId: "made-here", name: "Two", sourceSheetId: sheetId } as const;
  const back = await saveWorkbookFile(next, payloadOf({ sheetOps: [restore], sheetOrder: ["sheet-1", "made-here"] }));
  expect(back.sheetIdMap.at(-1)).toEqual({ sourceSheetId: "made-here", candidateSheetId: sheetId });
  expect([...back.former.sheets]).toEqual([]);
});
