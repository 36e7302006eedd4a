import { existsSync, readdirSync, readFileSync, renameSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { deferred } from "../../../shared/index.ts";
import type { WorkbookFile } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../file/index.ts";
import { cellsOf, editOf, payloadOf } from "../../testing/saves.ts";
import {
  findSheetsPage,
  getSheetsWorkbookPath,
  getSheetsWorkbookRecoveryFingerprint,
  hasReportedSheetsChanges,
  hasUnsavedSheets,
  markSheetsShuttingDown,
  queueWorkbookForView,
  requestSheetsClose,
  resyncSheetsWorkbook,
  reviewUnsavedSheets,
  setSheetsWorkbookSessionOpenedHook,
  type UnsavedSheets,
  untilSheetsViewHasFile,
} from "../index.ts";
import { testEngine } from "../testing/engine.ts";
import { firstCell, openWorkbook, save, writeWorkbook } from "../testing/workbooks.ts";

test("a restarted sidecar opens the workbook again when it is next asked for", async () => {
  const engine = testEngine();
  const { view, file, path } = await openWorkbook(engine);
  engine.loseSidecar();
  expect(await Promise.all([firstCell(view, file), firstCell(view, file)])).toEqual([7, 7]);
  engine.loseSidecar();
  expect(await save(view, 8)).toMatchObject({ status: "persisted-not-adopted" });
  engine.loseSidecar();
  // The file was replaced after the view had opened it.
  await expect(firstCell(view, file)).rejects.toThrow("EXTERNAL_MODIFICATION");
  await expect(resyncSheetsWorkbook(view.page, engine.owner.workbookSessionId)).rejects.toThrow(
    "EXTERNAL_MODIFICATION",
  );
  expect(existsSync(path)).toBe(true);
});

test("a resync opens the view's workbook again in a new session", async () => {
  const engine = testEngine();
  const { workbookSessionId } = engine.owner;
  const { view, file, path } = await openWorkbook(engine);
  engine.loseSidecar();
  const workbook = await resyncSheetsWorkbook(view.page, workbookSessionId);
  expect(workbook).toEqual({ ...file, sessionId: workbook.sessionId, path });
  expect(workbook.sessionId).not.toBe(file.sessionId);
  expect(await getSheetsWorkbookRecoveryFingerprint(view.page, workbookSessionId)).toMatchObject({
    snapshotSha: file.sha256,
    sidecarSessionId: workbook.sessionId,
  });
  expect(await firstCell(view, workbook)).toBe(7);
  await expect(resyncSheetsWorkbook(view.page, "another")).rejects.toThrow("NO_SESSION");

  const blank = engine.openView();
  const untitled = await blank.ask<WorkbookFile>("selectWorkbook");
  await expect(resyncSheetsWorkbook(blank.page, workbookSessionId)).rejects.toThrow("NO_SESSION");
  engine.loseSidecar();
  expect(await firstCell(blank, untitled)).toBeNull();
});

test("a view can't use the workbook of another one, and keeps its own if the next one can't be shown", async () => {
  const engine = testEngine();
  const opened: string[] = [];
  setSheetsWorkbookSessionOpenedHook((_, sessionId) => opened.push(sessionId));
  const { view, file } = await openWorkbook(engine);
  const { view: other, file: foreign } = await openWorkbook(engine, "other.xlsx");
  await expect(firstCell(view, foreign)).rejects.toThrow("NO_SESSION");
  expect(await firstCell(other, foreign)).toBe(7);

  expect(await view.ask("selectWorkbook")).toBeNull();
  expect(engine.canceled).toEqual([]);
  const another = join(engine.folder, "another.xlsx");
  writeWorkbook(another, 9);
  engine.script.paths.push(another);
  const next = await view.ask<WorkbookFile>("selectWorkbook");
  expect(opened).toEqual([file.sessionId, foreign.sessionId, next.sessionId]);
  await view.ask("closeWorkbook", next.sessionId);
  expect(await view.ask("getSaveHandoffSource")).toMatchObject({ sessionId: file.sessionId });
  setSheetsWorkbookSessionOpenedHook(null);
  markSheetsShuttingDown();
  await expect(view.ask("selectWorkbook")).rejects.toThrow("XLSX_OPEN_SHUTTING_DOWN");
});

test.each([
  ["saved", 0, true, 8, true],
  ["kept, since the save fails", 0, false, 7, false],
  ["discarded", 1, true, 7, true],
  ["kept", 2, true, 7, false],
])("choosing another file asks about unsaved changes: %s", async (_, button, saves, onDisk, opens) => {
  const engine = testEngine();
  const { view, path } = await openWorkbook(engine);
  const another = join(engine.folder, "another.xlsx");
  writeWorkbook(another, 9);
  view.tell("notifyPendingEdits", 1);
  view.answers.closeSaveRequest = async () => {
    if (saves) await save(view, 8);
    view.tell("reportCloseSaveResult", saves);
  };
  expect(await view.ask("selectWorkbook")).toBeNull();
  expect(engine.questions).toEqual([]);
  engine.script.paths.push(another);
  engine.script.buttons.push(button);
  const next = await view.ask<WorkbookFile | null>("selectWorkbook");
  expect(engine.questions).toEqual(["此工作簿有未保存的更改。"]);
  expect([next?.path, await hasUnsavedSheets(view.page)]).toEqual(opens ? [another, false] : [undefined, true]);
  expect(cellsOf(await openWorkbookBytes(readFileSync(path), "a.xlsx"))).toEqual({ A1: onDisk });
});

test("a recent or a new workbook replaces one whose changes are discarded", async () => {
  const engine = testEngine();
  const { view, path } = await openWorkbook(engine);
  const recent = join(engine.folder, "recent.xlsx");
  writeWorkbook(recent, 9);
  await expect(view.ask("queueWorkbook", recent)).rejects.toThrow("recent");
  engine.script.recent.push(recent);
  expect(await view.ask("listRecentWorkbooks")).toEqual([recent]);

  view.tell("notifyPendingEdits", 1);
  engine.script.buttons.push(2, 1);
  expect([await view.ask("queueWorkbook", recent), getSheetsWorkbookPath(view.page)]).toEqual([false, path]);
  expect(await view.ask("queueWorkbook", recent)).toBe(true);
  expect(await firstCell(view, await view.ask<WorkbookFile>("selectWorkbook"))).toBe(9);
  expect(await view.ask("queueWorkbook", null)).toBe(true);
  const blank = await view.ask<WorkbookFile>("selectWorkbook");
  expect([blank.path, await firstCell(view, blank)]).toEqual([undefined, null]);
});

test.skipIf(process.platform === "win32")(
  "a file that is open in another view is shown there, and can't be replaced by a save",
  async () => {
    const engine = testEngine();
    const { view, path } = await openWorkbook(engine);
    const { view: other, path: taken } = await openWorkbook(engine, "other.xlsx");
    const link = join(engine.folder, "link.xlsx");
    symlinkSync(taken, link);
    engine.script.paths.push(link);
    expect(await view.ask("selectWorkbook")).toBeNull();
    expect([engine.openedAgain, getSheetsWorkbookPath(view.page)]).toEqual([[other.page.id], path]);

    const free = join(engine.folder, "free.xlsx");
    engine.script.paths.push(link, free);
    const saved = await save(view, 8, { target: { kind: "choose-target" } });
    expect(saved).toMatchObject({ status: "persisted-not-adopted", receipt: { target: { path: free } } });
    expect(engine.questions).toEqual(["“other.xlsx”已经打开。请先关闭它，或换一个文件名。"]);
  },
);

test.each([
  ["has closed", true],
  ["stays, since its save failed", false],
])("opening a file while its view is closing waits until the view %s", async (_, isSaved) => {
  const engine = testEngine();
  const { view, path } = await openWorkbook(engine);
  const { view: other } = await openWorkbook(engine, "other.xlsx");
  view.tell("notifyPendingEdits", 1);
  engine.script.buttons.push(0);
  const closes = requestSheetsClose(view.page, view.window).then((mayClose) => mayClose && view.emit("destroyed"));
  await expect.poll(() => view.sent).toContainEqual(["closeSaveRequest", false]);

  const shown = findSheetsPage(path);
  engine.script.paths.push(path);
  const opened = other.ask<WorkbookFile | null>("selectWorkbook");
  view.tell("reportCloseSaveResult", isSaved);
  await closes;
  expect((await shown)?.id).toBe(isSaved ? undefined : view.page.id);
  expect([(await opened)?.path, engine.openedAgain]).toEqual(isSaved ? [path, []] : [undefined, [view.page.id]]);
});

test("a reloaded page opens its workbook again, unless it has received it after a crash", async () => {
  const engine = testEngine();
  const { view, path } = await openWorkbook(engine);
  view.emit("navigated", "");
  expect(await view.ask("hasQueuedWorkbook")).toBe(true);
  expect(await view.ask<WorkbookFile>("selectWorkbook")).toMatchObject({ path });
  view.state.isCrashed = true;
  const workbook = await resyncSheetsWorkbook(view.page, engine.owner.workbookSessionId);
  view.state.isCrashed = false;
  view.emit("navigated", "");
  expect(await view.ask("hasQueuedWorkbook")).toBe(false);
  expect(await firstCell(view, workbook)).toBe(7);
});

test("unsaved changes of an earlier run are offered when their file is opened, and written by the next save", async () => {
  const engine = testEngine();
  const { view, file, path } = await openWorkbook(engine);
  const copies = join(engine.folder, "data", "xlsx-recovery-copies");
  const edits = payloadOf({ edits: [editOf("A1", 8)] });
  const writeCopy = () => view.ask("writeRecoveryCopy", { sessionId: file.sessionId, mode: "save", ...edits });
  await writeCopy();
  view.emit("destroyed");
  // The file is older than the copy.
  utimesSync(path, 1, 1);

  const reopened = engine.openView();
  const reopen = (restore: boolean | null) => {
    queueWorkbookForView(reopened.page, path);
    reopened.answers.recoveryPrompt = ({ promptId }) => {
      expect(hasReportedSheetsChanges(reopened.page)).toBe(true);
      reopened.tell("replyRecoveryPrompt", { promptId, restore });
    };
    return reopened.ask<WorkbookFile>("selectWorkbook");
  };
  expect(await reopen(null)).toBeNull();
  await untilSheetsViewHasFile(reopened.page);
  expect(engine.canceled).toEqual([reopened.page.id]);
  const restored = await reopen(true);
  expect(restored).toMatchObject({ restoredFromRecovery: true, path, name: "budget.xlsx" });
  expect(hasReportedSheetsChanges(reopened.page)).toBe(true);
  expect(await firstCell(reopened, restored)).toBe(8);
  // Later changes are also stored, and the view still reads the restored state.
  const more = payloadOf({ edits: [editOf("A1", 9)] });
  await reopened.ask("writeRecoveryCopy", { sessionId: restored?.sessionId, mode: "save", ...more });
  expect(await firstCell(reopened, restored)).toBe(8);
  const [copy = ""] = readdirSync(copies).filter((name) => /^\w+\.xlsx$/.test(name));
  expect(cellsOf(await openWorkbookBytes(readFileSync(join(copies, copy)), "a.xlsx"))).toEqual({ A1: 9 });
  const written = await save(reopened, 0, { intent: "rewrite-baseline", payload: payloadOf({}) });
  expect(written).toMatchObject({ status: "persisted-not-adopted", receipt: { target: { path } } });
  expect(readdirSync(copies)).toEqual([]);
});

test("unsaved changes of a new workbook are offered in the next new workbook after its view has closed", async () => {
  const engine = testEngine();
  const folder = join(engine.folder, "data", "xlsx-recovery-copies");
  const view = engine.openView();
  const { sessionId } = await view.ask<WorkbookFile>("selectWorkbook");
  await view.ask("writeRecoveryCopy", { sessionId, mode: "save", ...payloadOf({ edits: [editOf("A1", 8)] }) });
  const openNew = async (restore: boolean | null) => {
    const next = engine.openView();
    next.answers.recoveryPrompt = ({ promptId }) => next.tell("replyRecoveryPrompt", { promptId, restore });
    const file = await next.ask<WorkbookFile>("selectWorkbook");
    return { next, file, value: await firstCell(next, file) };
  };
  expect((await openNew(true)).value).toBeNull();
  view.emit("destroyed");
  expect((await openNew(null)).value).toBeNull();
  const { next, file, value } = await openNew(true);
  expect(value).toBe(8);
  expect(file).toMatchObject({ name: "未命名工作簿", needsSaveAs: true, restoredFromRecovery: true });
  expect(file.path).toBeUndefined();
  engine.script.paths.push(join(engine.folder, "kept.xlsx"));
  await save(next, 9, { target: { kind: "choose-target" } });
  expect(readdirSync(folder)).toEqual([]);
});

test("the start asks once about each unsaved workbook, and restores it in its file or as a new workbook", async () => {
  const engine = testEngine();
  const lose = async (name: string | undefined, value: number) => {
    const { view, file, path } = name ? await openWorkbook(engine, name) : { view: engine.openView() };
    const { sessionId } = file ?? (await view.ask<WorkbookFile>("selectWorkbook"));
    await view.ask("writeRecoveryCopy", { sessionId, mode: "save", ...payloadOf({ edits: [editOf("A1", value)] }) });
    return { view, path: path ?? "" };
  };
  const lost = [await lose("kept.xlsx", 1), await lose("moved.xlsx", 2), await lose(undefined, 3)];
  const [givenUp, later] = [await lose("given-up.xlsx", 4), await lose("later.xlsx", 5)];
  const stillOpen = await lose("open.xlsx", 6);
  for (const { view } of [...lost, givenUp, later]) view.emit("destroyed");
  renameSync(lost[1]?.path ?? "", join(engine.folder, "elsewhere.xlsx"));
  renameSync(later.path, join(engine.folder, "later elsewhere.xlsx"));
  const afterwards = Date.now() / 1000 + 10;
  utimesSync(givenUp.path, afterwards, afterwards);

  const asked: UnsavedSheets[] = [];
  const shown: unknown[] = [];
  const show = async (path: string | undefined) => {
    const view = engine.openView();
    if (path !== undefined) queueWorkbookForView(view.page, path);
    const file = await view.ask<WorkbookFile>("selectWorkbook");
    shown.push([file.name, file.path, file.needsSaveAs === true, await firstCell(view, file)]);
  };
  let early: Promise<void> | undefined;
  await reviewUnsavedSheets({
    async decide(work) {
      asked.push(work);
      // An agent opens the file before the person has answered.
      if (work.name === "kept.xlsx") early = show(work.path);
      return work.name === "given-up.xlsx" ? "discard" : work.name === "later.xlsx" ? "later" : "restore";
    },
    open: async (path) => (path === lost[0]?.path ? early : show(path)),
  });
  expect(asked).toEqual([
    { name: "kept.xlsx", path: lost[0]?.path, hadFile: true, isOutrun: false },
    { name: "moved.xlsx", path: undefined, hadFile: true, isOutrun: false },
    { name: "未命名工作簿", path: undefined, hadFile: false, isOutrun: false },
    { name: "given-up.xlsx", path: givenUp.path, hadFile: true, isOutrun: true },
    { name: "later.xlsx", path: undefined, hadFile: true, isOutrun: false },
  ]);
  expect(shown).toEqual([
    ["kept.xlsx", lost[0]?.path, false, 1],
    ["moved.xlsx", undefined, true, 2],
    ["未命名工作簿", undefined, true, 3],
  ]);

  await show(undefined);
  expect(shown.at(-1)).toEqual(["未命名工作簿", undefined, true, null]);
  // Open workbooks and discarded changes are not offered.
  expect(stillOpen.view.sent).toEqual([]);
  const decide = vi.fn(async () => "later" as const);
  await reviewUnsavedSheets({ decide, open: show });
  expect(decide.mock.calls).toMatchObject([[{ name: "later.xlsx" }, expect.anything()]]);
});

test("the start's question about a file is shown in the view that opens it, and no second view is opened", async () => {
  const engine = testEngine();
  const { view, file, path } = await openWorkbook(engine);
  const edits = payloadOf({ edits: [editOf("A1", 8)] });
  await view.ask("writeRecoveryCopy", { sessionId: file.sessionId, mode: "save", ...edits });
  view.emit("destroyed");

  const next = engine.openView();
  let holder: Promise<unknown> | undefined;
  next.answers.recoveryPrompt = ({ promptId }) => {
    holder = findSheetsPage(path);
    next.tell("replyRecoveryPrompt", { promptId, restore: true });
  };
  const opened = deferred<WorkbookFile>();
  const open = vi.fn(async () => {});
  await reviewUnsavedSheets({
    decide(_, signal) {
      queueWorkbookForView(next.page, path);
      next.ask<WorkbookFile>("selectWorkbook").then(opened.resolve, opened.reject);
      return new Promise((resolve) => signal.addEventListener("abort", () => resolve("later")));
    },
    open,
  });
  expect(await firstCell(next, await opened.promise)).toBe(8);
  expect([await holder, open.mock.calls]).toEqual([next.page, []]);
});

test.each([
  ["no workbook", Buffer.from("a text"), "“a.xlsx”不是工作簿，或者不完整。"],
  ["no file", undefined, "找不到“a.xlsx”。"],
])("opening %s gives an understandable error", async (_, bytes, reason) => {
  const engine = testEngine();
  const path = join(engine.folder, "a.xlsx");
  if (bytes) writeFileSync(path, bytes);
  const view = engine.openView();
  queueWorkbookForView(view.page, path);
  await expect(view.ask("selectWorkbook")).rejects.toThrow(reason);
  await expect(untilSheetsViewHasFile(view.page)).rejects.toThrow(reason);
});

test("choosing a presentation is refused before a question about the present workbook's changes", async () => {
  const engine = testEngine();
  const { view, path } = await openWorkbook(engine);
  view.tell("notifyPendingEdits", 1);
  engine.script.paths.push(join(engine.folder, "汇报.pptx"));
  expect(await view.ask("selectWorkbook")).toBeNull();
  expect(engine.questions).toEqual(["“汇报.pptx”不是工作簿"]);
  expect(getSheetsWorkbookPath(view.page)).toBe(path);
});

test("a damaged recovery copy is put aside, and the workbook opens without it", async () => {
  const engine = testEngine();
  const { view, file, path } = await openWorkbook(engine);
  await view.ask("writeRecoveryCopy", {
    sessionId: file.sessionId,
    mode: "save",
    ...payloadOf({ edits: [editOf("A1", 8)] }),
  });
  view.emit("destroyed");
  const copies = join(engine.folder, "data", "xlsx-recovery-copies");
  for (const name of readdirSync(copies)) if (name.endsWith(".xlsx")) writeFileSync(join(copies, name), "cut off");
  const reopened = engine.openView();
  queueWorkbookForView(reopened.page, path);
  reopened.answers.recoveryPrompt = ({ promptId }) => reopened.tell("replyRecoveryPrompt", { promptId, restore: true });
  expect(await firstCell(reopened, await reopened.ask<WorkbookFile>("selectWorkbook"))).toBe(7);
  expect(engine.questions).toEqual(["上次未保存的更改无法读取。"]);
  expect(readdirSync(copies)).toEqual([expect.stringContaining("-unreadable.xlsx")]);
});

test.each([
  [true, 8],
  [false, 9],
])("people decide whether unsaved work replaces another program's changes of its file: %s", async (restore, value) => {
  const engine = testEngine();
  const { view, file, path } = await openWorkbook(engine);
  await view.ask("writeRecoveryCopy", {
    sessionId: file.sessionId,
    mode: "save",
    ...payloadOf({ edits: [editOf("A1", 8)] }),
  });
  view.emit("destroyed");
  writeWorkbook(path, 9);
  // In a synchronised folder, files may have the times of another computer.
  const earlier = Date.now() / 1000 - 100;
  utimesSync(path, earlier, earlier);
  const reopened = engine.openView();
  queueWorkbookForView(reopened.page, path);
  reopened.answers.recoveryPrompt = ({ promptId, body }) => {
    expect(body).toContain("文件此后又被更改过");
    reopened.tell("replyRecoveryPrompt", { promptId, restore });
  };
  expect(await firstCell(reopened, await reopened.ask<WorkbookFile>("selectWorkbook"))).toBe(value);
});
