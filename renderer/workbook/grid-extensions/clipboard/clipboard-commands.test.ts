import { Univer } from "@univerjs/core";
import { FUniver } from "@univerjs/core/facade";
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { expect, onTestFinished, test, vi } from "vitest";
import { deferred } from "../../../../shared/index.ts";
import { createLeaseRecord } from "../../grid/index.ts";
import { runSheetClipboardCommand } from "./clipboard-commands.ts";

test("the host is told the number of running copies, also if one fails", async () => {
  const notifyCopies = vi.fn();
  vi.stubGlobal("window", { workbookHost: { notifyCopies } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const copies = [deferred<boolean>(), deferred<boolean>()];
  const univer = new Univer();
  const waiting = [...copies];
  const clipboard = { copy: () => waiting.shift()?.promise, cut: () => waiting.shift()?.promise };
  univer.__getInjector().add([ISheetClipboardService, { useValue: clipboard as never }]);
  const runtime = { univer, api: FUniver.newAPI(univer), lease: createLeaseRecord() };
  const copied = runSheetClipboardCommand(runtime, "copy");
  const cut = runSheetClipboardCommand(runtime, "cut");
  await expect.poll(() => notifyCopies.mock.calls).toEqual([[1], [2]]);
  copies[0]?.reject(new Error("failed"));
  await expect(copied).rejects.toThrow("failed");
  expect(notifyCopies).toHaveBeenLastCalledWith(1);
  copies[1]?.resolve(true);
  expect(await cut).toBe(true);
  expect(notifyCopies).toHaveBeenLastCalledWith(0);
});
