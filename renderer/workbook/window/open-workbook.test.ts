import { ICommandService } from "@univerjs/core";
import { FWorkbook } from "@univerjs/sheets/facade";
import { SmartToggleSheetsFilterCommand } from "@univerjs/sheets-filter";
import { afterAll, expect, test, vi } from "vitest";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { createHeadlessGrid } from "../agents/testing/headless-grid.ts";
import { filterWholeLists } from "../features/filters/whole-list.ts";
import { createLeaseRecord } from "../grid/lease-record.ts";
import { readingTexts } from "../reading/index.ts";
import { dispatchViewCommand } from "../ribbon/command.ts";
// This import defines the commands.
import "../ribbon/index.ts";
import { commandContext, setMessage, useWindow, view } from "../view/index.ts";
import { bindWorkbook } from "./open-workbook.ts";

// The headless grid has no cell editor.
Object.assign(FWorkbook.prototype, { isCellEditing: () => false });

afterAll(() => void vi.unstubAllGlobals());

test("if the rest of a workbook can't be read, an error is shown, and sorting and filtering fail", async () => {
  const rows = Array.from({ length: 200 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at}</v></c></row>`);
  const opened = await openWorkbookBytes(smallWorkbook([{ rows: rows.join("") }]), "a.xlsx");
  vi.stubGlobal("requestAnimationFrame", (draw: () => void) => setTimeout(draw));
  vi.stubGlobal("window", {
    workbookHost: {
      readWorkbookRange: async (request: Parameters<typeof opened.readRange>[0]) => opened.readRange(request),
      readWorkbookRanges: () => Promise.reject(new Error("The file is gone.")),
      notifyPendingEdits() {},
    },
  });
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  view.gridRef.current = runtime;
  expect(await bindWorkbook(opened.file)).toBe(true);
  const sheet = runtime.api.getActiveWorkbook()?.getActiveSheet() ?? expect.fail();
  sheet.setActiveRange(sheet.getRange("A1"));

  const unread = readingTexts.appRestUnread();
  await expect.poll(() => useWindow.getState().message).toBe(unread);
  expect(await dispatchViewCommand(commandContext(), "sort-desc")).toBe(false);
  expect(useWindow.getState().message).toBe(unread);
  expect(sheet.getRange("A1").getRawValue()).toBe(0);

  setMessage("");
  runtime.univer.__getInjector().get(ICommandService).registerCommand(SmartToggleSheetsFilterCommand);
  filterWholeLists(runtime, view.lazyWorkbookRef, setMessage);
  await runtime.api.executeCommand(SmartToggleSheetsFilterCommand.id).catch(() => {});
  await expect.poll(() => useWindow.getState().message).toBe(unread);
  expect(sheet.getFilter()).toBeNull();
});
