/** Determines the workbook that a view opens next: the one that was prepared for it, or one that the person picks. */
import { realpath } from "node:fs/promises";
import { basename } from "node:path";
import type { DesktopPage } from "@quorvel/desktop";
import { unlessMissing } from "../../../machine/index.ts";
import { errorCode, errorMessage, isOneOf, isWorkbookPath, WORKBOOK_EXTENSIONS } from "../../../shared/index.ts";
import type { WorkbookFile } from "../../../shared/workbook/index.ts";
import { requestSheetsClose } from "../closing/guard.ts";
import { giveUpCopy, putCopyAside } from "../recovery/copies.ts";
import { offerCopy } from "../recovery/offer.ts";
import { closeSession } from "../sessions/calls.ts";
import { openingError } from "../sessions/open-errors.ts";
import { bindSession, type CopyToRestore, openFile } from "../sessions/opening.ts";
import { assertOpening, log, requireRuntime } from "../state/runtime.ts";
import type { FileSession, SheetsView } from "../state/view.ts";
import { stayingViewOf } from "./showing.ts";

type OpenedHook = (page: DesktopPage, sessionId: string) => void;

let openedHook: OpenedHook | undefined;

/** The hook is called whenever a view opens a workbook, before the view receives it. */
export function setSheetsWorkbookSessionOpenedHook(hook: OpenedHook | null): void {
  openedHook = hook ?? undefined;
}

const FILTERS = [{ name: "Excel 工作簿", extensions: WORKBOOK_EXTENSIONS }];

/** Null if the person cancels. */
export async function selectWorkbook(view: SheetsView, reloadAfterSaveId?: unknown): Promise<WorkbookFile | null> {
  try {
    return await showNext(view, reloadAfterSaveId !== undefined);
  } finally {
    view.opening = undefined;
    // If the other workbook could not be opened, the person continues with the current one.
    if (view.bound) view.bound.isGivenUp = false;
  }
}

async function showNext(view: SheetsView, isSame: boolean): Promise<WorkbookFile | null> {
  const session = await openNext(view, isSame).catch((error) => {
    view.firstOpening.reject(error);
    throw error;
  });
  if (!session) return null;
  if (view.page.isDestroyed) {
    closeSession(view, session);
    return null;
  }
  for (const other of [...view.sessions.values()]) if (other !== view.bound) closeSession(view, other);
  bindSession(view, session);
  // The previous workbook's changes were already saved or discarded.
  view.pendingEdits = undefined;
  view.firstOpening.resolve();
  openedHook?.(view.page, session.id);
  return session.file;
}

async function openNext(view: SheetsView, isSame: boolean): Promise<FileSession | undefined> {
  assertOpening();
  return isSame ? openAgain(view) : openChosen(view);
}

/** Reads the file again after a save that asked for it, since another program has changed it meanwhile. */
async function openAgain({ bound }: SheetsView): Promise<FileSession> {
  const path = bound?.target?.path ?? bound?.file.path;
  if (!bound || path === undefined) throw new Error("The workbook has no file to open again");
  const session = await named(path, openFile(path));
  await giveUpCopy(bound);
  return session;
}

async function openChosen(view: SheetsView): Promise<FileSession | undefined> {
  const { queued } = view;
  const isNew = queued === "blank";
  const path = isNew ? undefined : (queued?.path ?? (await pickWorkbook(view)));
  return path === undefined && !isNew ? undefined : named(path, openAt(view, path));
}

/** Names the file in the reason why it can't be opened. */
function named<Opened>(path: string | undefined, opening: Promise<Opened>): Promise<Opened> {
  return opening.catch((error) => Promise.reject(openingError(error, path)));
}

async function openAt(view: SheetsView, path: string | undefined): Promise<FileSession | undefined> {
  view.opening = path === undefined ? undefined : await unlessMissing(realpath(path));
  view.queued = undefined;
  const offer = await offerCopy(view, path);
  if (offer !== "cancel") return offer ? openRestored(view, path, offer) : openFile(path);
  // A view that was created for this file has nothing else to show.
  if (!view.bound) requireRuntime().options.onWorkbookOpenCanceled(view.page);
  return undefined;
}

const UNREADABLE = ["XLSX_NOT_A_WORKBOOK", "XLSX_DAMAGED"];

/** Opens a recovery copy. If that fails, the workbook itself is opened. */
async function openRestored(view: SheetsView, path: string | undefined, copy: CopyToRestore): Promise<FileSession> {
  try {
    return await openFile(path, copy);
  } catch (error) {
    if (!isOneOf(errorCode(error), UNREADABLE)) throw error;
    log(`a recovery copy can't be opened: ${errorMessage(error)}`, "ERROR");
    const detail = `它们保留在：${await putCopyAside(copy.key)}`;
    const box = { type: "warning", title: "无法恢复未保存的更改", message: "上次未保存的更改无法读取。" } as const;
    await requireRuntime().options.app.dialogs.showMessageBox({ ...box, detail, buttons: ["确定"] }, view.window);
    return openFile(path);
  }
}

async function pickWorkbook(view: SheetsView): Promise<string | undefined> {
  const { window, bound } = view;
  const { app } = requireRuntime().options;
  const defaultPath = bound?.file.path;
  const [path] = await app.dialogs.showOpenDialog(
    { title: "打开工作簿", filters: FILTERS, ...(defaultPath !== undefined && { defaultPath }) },
    window,
  );
  if (path === undefined) return undefined;
  // The picker also takes a name that was typed. The workbook that is here isn't asked about for it.
  if (!isWorkbookPath(path)) {
    const message = `“${basename(path)}”不是工作簿`;
    const detail = "这里可以打开 Excel 工作簿和 CSV 文件。演示文稿请在“文档”中打开。";
    await app.dialogs.showMessageBox({ type: "warning", message, detail, buttons: ["确定"] }, window);
    return undefined;
  }
  return (await mayTakePlace(view, path)) ? path : undefined;
}

/**
 * Whether another workbook can replace the current one. Returns false if another view has the file, which is then
 * shown, or if the person keeps the current workbook.
 */
async function mayTakePlace(view: SheetsView, path: string | undefined): Promise<boolean> {
  const real = path === undefined ? undefined : await unlessMissing(realpath(path));
  // Opening the file will report that it no longer exists, and the current workbook stays.
  if (path !== undefined && real === undefined) return true;
  const shown = real === undefined ? undefined : await stayingViewOf(real, view);
  if (shown) requireRuntime().options.onWorkbookOpenedAgain(shown.page);
  return !shown && requestSheetsClose(view.page, view.window);
}

/**
 * Prepares a recent workbook or a new one for the view's next `selectWorkbook`. Returns false if the current workbook
 * stays.
 */
export async function queueWorkbook(view: SheetsView, wanted: unknown): Promise<boolean> {
  const path = (await requireRuntime().options.listRecentWorkbooks()).find((recent) => recent === wanted);
  if (path === undefined && wanted !== null) throw new Error("Only a recent workbook can be opened by its path.");
  if (!(await mayTakePlace(view, path))) return false;
  view.queued = path === undefined ? "blank" : { path };
  return true;
}
