import type { FWorkbook } from "@univerjs/sheets/facade";
import { expect, test, vi } from "vitest";
import { untilTyped } from "./keep-typing.ts";

test("somebody in the middle of a cell is waited for, unless they go elsewhere", async () => {
  let isAtIt = true;
  let isEditing = true;
  vi.stubGlobal("document", { hasFocus: () => isAtIt });
  const endEditingAsync = vi.fn(async () => {
    isEditing = false;
    return true;
  });
  const workbook: Pick<FWorkbook, "isCellEditing" | "endEditingAsync"> = {
    isCellEditing: () => isEditing,
    endEditingAsync,
  };

  setTimeout(() => {
    isEditing = false;
  }, 120);
  await untilTyped(workbook);
  expect([isEditing, endEditingAsync.mock.calls]).toEqual([false, []]);

  isEditing = true;
  setTimeout(() => {
    isAtIt = false;
  }, 120);
  await untilTyped(workbook);
  expect([isEditing, endEditingAsync.mock.calls]).toEqual([false, [[true]]]);
  vi.unstubAllGlobals();
});
