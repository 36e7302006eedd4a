import { randomUUID } from "node:crypto";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { assert, expect, test, vi } from "vitest";
import {
  pack,
  type SaveDecisionAck,
  saveDecisionAckSchema,
  saveResultSchema,
  type WorkbookFile,
  type WorkbookSaveHandoffRequest,
  type WorkbookSaveResult,
} from "../../../shared/workbook/index.ts";
import { openWorkbookFile } from "../../file/index.ts";
import { macros, oldWorkbook } from "../../testing/old-workbook.ts";
import { cellsOf, editOf, payloadOf } from "../../testing/saves.ts";
import { getSheetsWorkbookPath, queueWorkbookForView, requestSheetsSave } from "../index.ts";
import { testEngine } from "../testing/engine.ts";
import { firstCell, handoffOf, openWorkbook, save, writeWorkbook } from "../testing/workbooks.ts";

const CHOOSE = { target: { kind: "choose-target" } } as const;

const onDisk = async (path: string) => cellsOf(await openWorkbookFile(path)).A1;

test("a save replaces the file, and the view continues with the new one", async () => {
  const engine = testEngine();
  const { view, file, path } = await openWorkbook(engine);
  const request = await handoffOf(view, 8);
  const result = saveResultSchema.parse(await view.ask("saveWorkbookHandoff", request));
  assert(result.status === "persisted-not-adopted" && result.candidate.state === "available");
  expect(result.receipt).toMatchObject({ source: request.source, capture: request.capture, target: { path } });
  expect(await onDisk(path)).toBe(8);
  expect(engine.saved).toEqual([
    {
      workbookSessionId: engine.owner.workbookSessionId,
      path,
      snapshotSha: result.receipt.artifactSha256,
      sidecarSessionId: result.candidate.file.sessionId,
    },
  ]);
  // The answer was lost, so the view repeats the request. The earlier result is returned without saving again.
  expect(await view.ask("saveWorkbookHandoff", request)).toEqual(result);
  const query = { source: request.source, saveId: request.capture.saveId, decisionId: null };
  expect(await view.ask("getSaveStatus", query)).toEqual({ status: "found", decision: null, result });

  const { sessionId } = result.candidate.file;
  const decision = { decisionId: randomUUID(), action: "accept" };
  const decide = () =>
    view.ask<SaveDecisionAck>("acceptSavedBaseline", {
      ...decision,
      source: request.source,
      saveId: request.capture.saveId,
      candidateSessionId: sessionId,
    });
  expect(saveDecisionAckSchema.parse(await decide())).toMatchObject({
    status: "applied",
    result: { status: "adopted" },
  });
  expect(await decide()).toMatchObject({ status: "replayed", decision });
  // Requests that the view sent before it received the answer still work.
  expect(await firstCell(view, file)).toBe(7);
  await view.ask("closeWorkbook", file.sessionId);
  await expect(firstCell(view, file)).rejects.toThrow("NO_SESSION");
  expect(await firstCell(view, result.candidate.file)).toBe(8);

  await save(view, 9);
  expect(await onDisk(path)).toBe(9);
  expect(readdirSync(engine.folder)).toEqual(["budget.xlsx"]);
});

test("a recovery copy from the time of a save isn't offered after the view has got the saved file", async () => {
  const engine = testEngine();
  const { view } = await openWorkbook(engine);
  const { source, ...request } = await handoffOf(view, 8);
  const result = saveResultSchema.parse(await view.ask("saveWorkbookHandoff", { source, ...request }));
  assert(result.status === "persisted-not-adopted" && result.candidate.state === "available");
  const unsaved = { sessionId: source.sessionId, mode: "save", ...payloadOf({ edits: [editOf("A1", 8)] }) };
  const copied = view.ask("writeRecoveryCopy", unsaved);
  await view.ask("acceptSavedBaseline", {
    decisionId: randomUUID(),
    action: "accept",
    source,
    saveId: request.capture.saveId,
    candidateSessionId: result.candidate.file.sessionId,
  });
  await copied;
  await expect.poll(() => readdirSync(join(engine.folder, "data", "xlsx-recovery-copies"))).toEqual([]);
});

test("after a discarded candidate, the view keeps its workbook, and its next save replaces the file again", async () => {
  const engine = testEngine();
  const { view, file, path } = await openWorkbook(engine);
  const request = await handoffOf(view, 8);
  const result = saveResultSchema.parse(await view.ask("saveWorkbookHandoff", request));
  assert(result.status === "persisted-not-adopted" && result.candidate.state === "available");
  const ack = await view.ask("discardSavedCandidate", {
    decisionId: randomUUID(),
    action: "discard",
    source: request.source,
    saveId: request.capture.saveId,
    candidateSessionId: result.candidate.file.sessionId,
  });
  expect(saveDecisionAckSchema.parse(ack).result).toMatchObject({ candidate: { state: "discarded" } });
  expect(await firstCell(view, file)).toBe(7);
  expect(await save(view, 9)).toMatchObject({ status: "persisted-not-adopted" });
  expect(await onDisk(path)).toBe(9);
});

test.each([
  ["overwrites it", true, "persisted-not-adopted", 8],
  ["reloads it", false, "reload-requested", 100],
  ["does neither", null, "dialog-canceled", 100],
])("when another program has changed the file, the person %s", async (_, restore, status, value) => {
  const engine = testEngine();
  const { view, path } = await openWorkbook(engine);
  writeWorkbook(path, 100);
  expect(await save(view, 8)).toMatchObject({ status: "precommit-failed", code: "EXTERNAL_MODIFICATION" });
  expect(await onDisk(path)).toBe(100);
  view.answers.recoveryPrompt = ({ promptId }) => view.tell("replyRecoveryPrompt", { promptId, restore });
  const request = await handoffOf(view, 8, { promptOnTargetConflict: true });
  expect(await view.ask("saveWorkbookHandoff", request)).toMatchObject({ status });
  expect(await onDisk(path)).toBe(value);
  if (status !== "reload-requested") return;
  const unsaved = { sessionId: request.source.sessionId, mode: "save", ...payloadOf({ edits: [editOf("A1", 8)] }) };
  await view.ask("writeRecoveryCopy", unsaved);
  const again = await view.ask<WorkbookFile>("selectWorkbook", request.capture.saveId);
  expect(await firstCell(view, again)).toBe(100);
  // Discarded changes are not offered again.
  expect(readdirSync(join(engine.folder, "data", "xlsx-recovery-copies"))).toEqual([]);
});

test("an agent's save reports a file that another program has changed, without a question in the hidden page", async () => {
  const { view, path } = await openWorkbook(testEngine());
  writeWorkbook(path, 100);
  const prompts: unknown[] = [];
  view.answers.recoveryPrompt = (prompt) => prompts.push(prompt);
  view.answers.closeSaveRequest = async () => {
    const { status } = await save(view, 8, { promptOnTargetConflict: true });
    view.tell("reportCloseSaveResult", status === "persisted-not-adopted");
  };
  expect(await requestSheetsSave(view.page)).toEqual({ failure: "changed elsewhere" });
  expect([prompts, await onDisk(path)]).toEqual([[], 100]);
});

test("a missing file isn't created again without a question", async () => {
  const { view, path } = await openWorkbook(testEngine());
  rmSync(path);
  expect(await save(view, 8)).toMatchObject({ status: "precommit-failed", code: "EXTERNAL_MODIFICATION" });
  view.answers.recoveryPrompt = ({ promptId }) => view.tell("replyRecoveryPrompt", { promptId, restore: true });
  await save(view, 8, { promptOnTargetConflict: true });
  expect(await onDisk(path)).toBe(8);
});

test.each<[string, boolean, Partial<WorkbookSaveHandoffRequest>]>([
  ["already when it was opened", true, CHOOSE],
  ["since it was opened", false, { promptOnTargetConflict: true }],
])("a file that is write-protected, %s, isn't replaced, and the save dialog says why", async (_, wasProtected, how) => {
  const engine = testEngine();
  const path = join(engine.folder, "budget.xlsx");
  writeWorkbook(path, 7);
  if (wasProtected) chmodSync(path, 0o444);
  const view = engine.openView();
  queueWorkbookForView(view.page, path);
  await view.ask("selectWorkbook");
  chmodSync(path, 0o444);
  const free = join(engine.folder, "budget (1).xlsx");
  engine.script.paths.push(free);
  await save(view, 8, how);
  expect(engine.savePickers).toEqual([["“budget.xlsx”不能写入原文件，请另存为", free]]);
  expect([await onDisk(path), await onDisk(free)]).toEqual([7, 8]);
});

test("a workbook whose folder was renamed asks for a new place, and the save dialog says why", async () => {
  const engine = testEngine();
  const [folder, elsewhere] = [join(engine.folder, "2026"), join(engine.folder, "budget.xlsx")];
  const path = join(folder, "budget.xlsx");
  mkdirSync(folder);
  writeWorkbook(path, 7);
  const view = engine.openView();
  queueWorkbookForView(view.page, path);
  await view.ask("selectWorkbook");
  renameSync(folder, join(engine.folder, "2027"));
  engine.script.paths.push(elsewhere);
  await save(view, 8, { promptOnTargetConflict: true });
  expect(engine.savePickers).toEqual([["找不到“budget.xlsx”原来的文件夹，请另存为", path]]);
  expect(await onDisk(elsewhere)).toBe(8);
});

test("a new workbook asks where to, and later saves go there", async () => {
  const engine = testEngine();
  const view = engine.openView();
  expect(await view.ask("hasQueuedWorkbook")).toBe(true);
  const file = await view.ask<WorkbookFile>("selectWorkbook");
  expect(file).toMatchObject({ needsSaveAs: true, name: "未命名工作簿" });
  expect(file.path).toBeUndefined();
  expect(await save(view, 1)).toMatchObject({ status: "precommit-failed", code: "SAVE_TARGET_REQUIRED" });
  expect(await save(view, 1, CHOOSE)).toMatchObject({ status: "dialog-canceled" });
  const path = join(engine.folder, "new.xlsx");
  engine.script.paths.push(path);
  const result = await save(view, 1, CHOOSE);
  assert(result.status === "persisted-not-adopted" && result.candidate.state === "available");
  expect(result.candidate.file).toMatchObject({ name: "new.xlsx", path, readOnly: false });
  expect(result.candidate.file.needsSaveAs).toBeUndefined();
  await save(view, 2);
  expect(await onDisk(path)).toBe(2);
});

test.each([
  ["budget.csv", Buffer.from("7"), "budget (1).xlsx"],
  ["budget.xls", oldWorkbook([{ name: "a", records: [] }], [], macros("Sheet1")), "budget.xlsm"],
])("an agent's save keeps %s, and saves the workbook beside it under a free name", async (name, bytes, savedName) => {
  const engine = testEngine();
  const path = join(engine.folder, name);
  writeFileSync(path, bytes);
  writeWorkbook(join(engine.folder, "budget.xlsx"), 100);
  const view = engine.openView();
  queueWorkbookForView(view.page, path);
  expect(await view.ask("selectWorkbook")).toMatchObject({ needsSaveAs: true, path });
  expect(await save(view, 8, CHOOSE)).toMatchObject({ status: "dialog-canceled" });
  view.answers.closeSaveRequest = async () => {
    const result = await save(view, 8, CHOOSE);
    assert(result.status === "persisted-not-adopted" && result.candidate.state === "available");
    await view.ask("acceptSavedBaseline", {
      decisionId: randomUUID(),
      action: "accept",
      source: result.receipt.source,
      saveId: result.receipt.capture.saveId,
      candidateSessionId: result.candidate.file.sessionId,
    });
    view.tell("reportCloseSaveResult", true);
  };
  const saved = join(engine.folder, savedName);
  expect(await requestSheetsSave(view.page)).toEqual({ path: saved });
  expect([await onDisk(saved), readFileSync(path)]).toEqual([8, bytes]);
  expect(getSheetsWorkbookPath(view.page)).toBe(saved);
});

test("an invalid change fails the save before anything is written", async () => {
  const engine = testEngine();
  const { view, path } = await openWorkbook(engine);
  const before = readFileSync(path);
  const empty = await save(view, 8, { payload: payloadOf({}) });
  expect(empty).toMatchObject({ status: "precommit-failed", code: "XLSX_SAVE_REFUSED" });
  const unknownSheet = await save(view, 8, { payload: payloadOf({ edits: [editOf("A1", 1, "sheet-9")] }) });
  expect(unknownSheet).toMatchObject({ status: "precommit-failed", code: "XLSX_SAVE_REFUSED" });
  const request = await handoffOf(view, 8);
  engine.owner.ready = false;
  vi.useFakeTimers();
  const refused = expect(view.ask("saveWorkbookHandoff", request)).rejects.toThrow("XLSX_SAVE_OWNER_NOT_READY");
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  await refused;
  expect(readFileSync(path)).toEqual(before);
  expect(readdirSync(engine.folder)).toEqual(["budget.xlsx"]);
});

test("edits that are sent in chunks are saved after all have arrived", async () => {
  const { view, file, path } = await openWorkbook(testEngine());
  const { sessionId } = file;
  const transferId = randomUUID();
  await view.ask("beginSaveEditsTransfer", { sessionId, transferId, total: 2 });
  const send = (seq: number, address: string) =>
    view.ask("sendSaveEditsChunk", {
      sessionId,
      chunks: [pack({ sessionId, transferId, seq, edits: [editOf(address, seq + 1)] })],
    });
  await send(0, "B1");
  await expect(send(2, "C1")).rejects.toThrow("A chunk of the save transfer is missing.");
  const payload = payloadOf({ editsTransferId: transferId });
  expect(await save(view, 0, { payload })).toMatchObject({ status: "precommit-failed" });
  await send(1, "C1");
  await save(view, 0, { payload });
  expect(cellsOf(await openWorkbookFile(path))).toEqual({ A1: 7, B1: 1, C1: 2 });
});

test("a save returns the saved file, on which the next save is based", async () => {
  const engine = testEngine();
  const { view, file, path } = await openWorkbook(engine);
  const request = { sessionId: file.sessionId, mode: "save", ...payloadOf({ edits: [editOf("A1", 8)] }) };
  const result = await view.ask<WorkbookSaveResult>("saveWorkbookEdits", request);
  assert(!result.canceled);
  expect(await onDisk(path)).toBe(8);
  await view.ask("closeWorkbook", file.sessionId);
  expect(await firstCell(view, result.file)).toBe(8);
  const copyAs = join(engine.folder, "copy.xlsx");
  engine.script.paths.push(copyAs);
  await view.ask("saveWorkbookEdits", { ...request, sessionId: result.baselineSessionId, mode: "save-as" });
  expect(existsSync(copyAs)).toBe(true);
});
