import { randomUUID } from "node:crypto";
import { mkdirSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { assert, expect, onTestFinished, test, vi } from "vitest";
import { deferred } from "../../../shared/index.ts";
import type { ResidentClosePhase, ResidentCloseReply, ResidentCloseRequest } from "../../../shared/workbook/index.ts";
import { editOf, payloadOf } from "../../testing/saves.ts";
import {
  beginSheetsResidentClose,
  getSheetsResidentActivity,
  getSheetsResidentSource,
  hasUnsavedSheets,
  inspectSheetsResidentSave,
  releaseSheetsResidentClose,
  requestSheetsClose,
  requestSheetsResidentPhase,
  requestSheetsSave,
} from "../index.ts";
import { testEngine } from "../testing/engine.ts";
import { handoffOf, openWorkbook, save } from "../testing/workbooks.ts";

test.each([
  ["saved", 0, true, true],
  ["not saved after all", 0, false, false],
  ["discarded", 1, false, true],
  ["kept open", 2, false, false],
])("a close asks about unsaved changes: %s", async (_, button, saves, closes) => {
  const engine = testEngine();
  const { view } = await openWorkbook(engine);
  const close = () => requestSheetsClose(view.page, view.window);
  expect(await close()).toBe(true);
  expect(engine.questions).toEqual([]);
  view.tell("notifyPendingEdits", 2);
  view.answers.closeSaveRequest = () => view.tell("reportCloseSaveResult", saves);
  engine.script.buttons.push(button);
  expect(await Promise.all([close(), close()])).toEqual([closes, closes]);
  expect(engine.questions).toEqual(["此工作簿有未保存的更改。"]);
});

test("discarded changes aren't in any recovery copy, even if the page sends it late", async () => {
  const engine = testEngine();
  const { view, file } = await openWorkbook(engine);
  const edits = payloadOf({ edits: [editOf("A1", 8)] });
  const copy = () => view.ask("writeRecoveryCopy", { sessionId: file.sessionId, mode: "save", ...edits });
  const copies = () => readdirSync(join(engine.folder, "data", "xlsx-recovery-copies"));
  view.tell("notifyPendingEdits", 2);
  await copy();
  engine.script.buttons.push(1);
  expect(await requestSheetsClose(view.page, view.window)).toBe(true);
  await copy();
  expect(copies()).toEqual([]);
  // The workbook stays open, for example because another one prevents the program from quitting.
  view.tell("notifyPendingEdits", 3);
  await copy();
  expect(copies()).toHaveLength(2);
  // All changes are undone while the next copy is being written.
  const copying = copy();
  view.tell("notifyPendingEdits", 0);
  await copying;
  await expect.poll(copies).toEqual([]);
});

test("a workbook that is saved during the question about its changes closes without an answer", async () => {
  const engine = testEngine();
  const { view } = await openWorkbook(engine);
  view.tell("notifyPendingEdits", 2);
  engine.script.buttons.push("none");
  const closes = requestSheetsClose(view.page, view.window);
  await expect.poll(() => engine.questions).toEqual(["此工作簿有未保存的更改。"]);
  view.tell("notifyPendingEdits", 0);
  expect(await closes).toBe(true);
  expect(engine.questions).toHaveLength(1);
});

test("the question before a close also appears for text that was just typed, and for a page that hangs", async () => {
  const engine = testEngine();
  const { view } = await openWorkbook(engine);
  const close = () => requestSheetsClose(view.page, view.window);
  view.tell("notifyPendingEdits", 0);
  const { changesRequest } = view.answers;
  view.answers.changesRequest = (message) => {
    view.tell("notifyPendingEdits", 1);
    changesRequest?.(message);
  };
  engine.script.buttons.push(2, 2);
  expect(await close()).toBe(false);

  view.tell("notifyPendingEdits", 0);
  delete view.answers.changesRequest;
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const hangs = close();
  await vi.advanceTimersByTimeAsync(5000);
  expect(await hangs).toBe(false);
  expect(engine.questions).toEqual(["此工作簿有未保存的更改。", "此工作簿没有响应，可能有未保存的更改。"]);
});

test("people are asked before a workbook is closed whose file or folder no longer exists, and can close it", async () => {
  const engine = testEngine();
  const folder = join(engine.folder, "share");
  mkdirSync(folder);
  const { view, path } = await openWorkbook(engine, "share/budget.xlsx");
  rmSync(path);
  engine.script.buttons.push(2, 1);
  expect(await requestSheetsClose(view.page, view.window)).toBe(false);
  rmSync(folder, { recursive: true });
  writeFileSync(folder, "Something else");
  expect(await requestSheetsClose(view.page, view.window)).toBe(true);
  const question = "此工作簿的文件已被移动或删除。";
  expect(engine.questions).toEqual([question, question]);
});

test("after a decision about all workbooks, there are no questions about single ones", async () => {
  const engine = testEngine();
  const { view } = await openWorkbook(engine);
  let saves = 0;
  view.answers.closeSaveRequest = () => view.tell("reportCloseSaveResult", ++saves > 0);
  expect(await hasUnsavedSheets(view.page)).toBe(false);
  view.tell("notifyPendingEdits", 2);
  expect(await hasUnsavedSheets(view.page)).toBe(true);
  for (const decision of ["save", "discard"] as const)
    expect(await requestSheetsClose(view.page, view.window, decision)).toBe(true);
  expect([engine.questions, saves]).toEqual([[], 1]);
});

test("a close in the background saves once, and refuses saves of other closes", async () => {
  const engine = testEngine();
  const { view } = await openWorkbook(engine);
  const source = getSheetsResidentSource(view.page, engine.owner);
  expect(getSheetsResidentActivity(view.page, source)).toEqual({
    ready: true,
    busy: false,
    hasTarget: true,
    needsSaveAs: false,
  });
  const attemptId = randomUUID();
  const request: ResidentCloseRequest = { protocolVersion: 1, attemptId, phase: "prepare", source };
  const asked: ResidentClosePhase[] = [];
  view.answers.residentCloseRequest = ({ phase, ...rest }: ResidentCloseRequest) => {
    asked.push(phase);
    const state = phase === "release" ? "released" : "dirty";
    const reply: ResidentCloseReply = {
      ...rest,
      phase,
      state,
      mutationRevision: 3,
      userStateDigest: "ab".repeat(32),
      receipt: null,
    };
    view.tell("reportResidentCloseReply", reply);
  };
  beginSheetsResidentClose(view.page, request);
  await requestSheetsResidentPhase(view.page, request);
  expect(await requestSheetsResidentPhase(view.page, request)).toMatchObject({ phase: "prepare", state: "dirty" });
  expect(asked).toEqual(["prepare"]);

  await expect(save(view, 8)).rejects.toThrow("RESIDENT_SAVE_REJECTED");
  expect(await requestSheetsClose(view.page, view.window)).toBe(false);
  expect(inspectSheetsResidentSave(view.page, attemptId)).toBeNull();
  const handoff = await handoffOf(view, 8);
  const saveFor = (id: string) => view.ask("saveWorkbookForResidentClose", { attemptId: id, request: handoff });
  await expect(saveFor(randomUUID())).rejects.toThrow("RESIDENT_SAVE_REJECTED");
  const saved = await saveFor(attemptId);
  const outcome = inspectSheetsResidentSave(view.page, attemptId);
  expect(outcome).toEqual(saved);
  assert(outcome?.status === "persisted-not-adopted");
  expect(Object.keys(outcome.receipt)).toEqual(["source", "capture", "artifactSha256", "target"]);

  expect(await releaseSheetsResidentClose(view.page, request)).toMatchObject({ state: "released" });
  expect(await save(view, 9)).toMatchObject({ status: "persisted-not-adopted" });
});

test("a save of a page that hangs is given up, but not if the page is showing a question", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const engine = testEngine();
  const { view } = await openWorkbook(engine);
  const hangs = requestSheetsSave(view.page);
  await vi.advanceTimersByTimeAsync(61_000);
  expect(await hangs).toEqual({ failure: "failed" });

  const choice = deferred<string | undefined>();
  engine.script.paths.push(choice.promise);
  const target = { kind: "choose-target" } as const;
  view.tell("notifyPendingEdits", 1);
  view.answers.closeSaveRequest = async () => {
    await save(view, 8, { target });
    view.tell("reportCloseSaveResult", true);
  };
  const asks = requestSheetsClose(view.page, view.window, "save");
  await vi.advanceTimersByTimeAsync(600_000);
  choice.resolve(join(engine.folder, "elsewhere.xlsx"));
  expect(await asks).toBe(true);
});

test("changes during an agent's save, which doesn't close the workbook, are saved by the next close", async () => {
  const engine = testEngine();
  const { view, path } = await openWorkbook(engine);
  view.tell("notifyPendingEdits", 1);
  const first = deferred<void>();
  const staysOpen: unknown[] = [];
  view.answers.closeSaveRequest = async (stays: unknown) => {
    if (staysOpen.push(stays) === 1) await first.promise;
    view.tell("reportCloseSaveResult", true);
  };
  const saved = requestSheetsSave(view.page);
  const closed = requestSheetsClose(view.page, view.window, "save");
  await expect.poll(() => staysOpen).toEqual([true]);
  first.resolve();
  expect(await Promise.all([saved, closed])).toEqual([{ path }, true]);
  expect(staysOpen).toEqual([true, false]);
});

test("a request fails when its page is closed", async () => {
  const engine = testEngine();
  const { view } = await openWorkbook(engine);
  const source = getSheetsResidentSource(view.page, engine.owner);
  const reply = requestSheetsResidentPhase(view.page, {
    protocolVersion: 1,
    attemptId: randomUUID(),
    phase: "status",
    source,
  });
  view.tell("notifyPendingEdits", 1);
  engine.script.buttons.push(0);
  const closing = requestSheetsClose(view.page, view.window);
  await Promise.resolve();
  view.emit("renderer-gone", { reason: "crashed", exitCode: 1 });
  await expect(reply).rejects.toThrow("RESIDENT_VIEW_GONE");
  setTimeout(() => view.emit("renderer-gone", { reason: "crashed", exitCode: 1 }));
  expect(await closing).toBe(false);
});
