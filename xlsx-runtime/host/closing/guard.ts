/** Decides whether a workbook can be closed. If it has unsaved changes, this asks the person. */
import type { DesktopPage, DesktopWindow, MessageHub, Sender, Unsubscribe } from "@quorvel/desktop";
import { type Deferred, deferred, ended, fileNameOf, withDeadline } from "../../../shared/index.ts";
import { WORKBOOK_CHANNELS } from "../../../shared/workbook/index.ts";
import { dropOutdatedCopy, giveUpCopy } from "../recovery/copies.ts";
import { hasLostFile } from "../saving/targets.ts";
import { log, requireRuntime, viewOf } from "../state/runtime.ts";
import type { SheetsView } from "../state/view.ts";

/** Saves that the pages are asked for, by the id of the page. */
const pendingSaves = new Map<number, Deferred<boolean>>();
/** Requests for the number of changes, by the id of the page. */
const pendingAnswers = new Map<number, Deferred<boolean>>();
/** Open questions to the person, by the id of the page whose changes they are about. */
const questions = new Map<number, AbortController>();

/** What happens with unsaved changes. */
export type CloseDecision = "save" | "discard";

export async function hasUnsavedSheets(page: DesktopPage): Promise<boolean> {
  const view = requireRuntime().views.get(page.id);
  return view !== undefined && hasChanges(view);
}

/**
 * Whether the page has reported any changes. The report may be a moment old. Until the first one, there can only be
 * changes from a recovery copy.
 */
export function hasReportedSheetsChanges(page: DesktopPage): boolean {
  const view = requireRuntime().views.get(page.id);
  if (view?.pendingEdits !== undefined) return view.pendingEdits > 0;
  return view?.bound ? view.bound.isRestored === true : view?.offeredKey !== undefined;
}

const ANSWER_MS = 5000;

/**
 * Asks the page, since it may not have reported the latest input yet. If the page can't answer, the workbook counts as
 * changed.
 */
async function hasChanges(view: SheetsView): Promise<boolean> {
  const { page } = view;
  // A workbook that isn't shown yet can't have been changed.
  const isShown = () => view.pendingEdits !== undefined && !page.isDestroyed && !page.isCrashed;
  if (!isShown()) return false;
  const answer = pendingAnswers.get(page.id) ?? deferred<boolean>();
  if (!pendingAnswers.has(page.id)) {
    pendingAnswers.set(page.id, answer);
    page.send(WORKBOOK_CHANNELS.changesRequest);
  }
  const subscriptions = (["destroyed", "renderer-gone", "navigated"] as const).map((event) =>
    page.on(event, () => answer.resolve(true)),
  );
  const hasReported = await withDeadline(answer.promise, ANSWER_MS, () => false);
  for (const unsubscribe of subscriptions) unsubscribe();
  if (pendingAnswers.get(page.id) === answer) pendingAnswers.delete(page.id);
  return isShown() && (!hasReported || view.pendingEdits !== 0);
}

/**
 * Whether the workbook's file no longer exists. The open workbook is then the only copy, and must not be closed without
 * asking.
 */
export function hasSheetsLostFile(page: DesktopPage): Promise<boolean> {
  return hasLostFile(viewOf(page));
}

/**
 * Asks whether a workbook can be closed. Simultaneous calls share one question and its answer. If the person has
 * already decided, there is no question.
 */
export function requestSheetsClose(
  page: DesktopPage,
  parent: DesktopWindow,
  decision?: CloseDecision,
): Promise<boolean> {
  const view = viewOf(page);
  view.closing ??= mayClose(view, parent, decision).finally(() => {
    view.closing = undefined;
  });
  return view.closing;
}

async function mayClose(view: SheetsView, parent: DesktopWindow, decision?: CloseDecision): Promise<boolean> {
  const { page } = view;
  // Nobody can save any more. The latest copy will be offered when the file is opened again.
  if (page.isDestroyed || page.isCrashed) return true;
  // The workbook is already being closed in the background, which saves it without a question.
  if (view.backgroundClose) return false;
  const isChanged = await hasChanges(view);
  const isLost = !isChanged && (await hasLostFile(view));
  if (!isChanged && !isLost) return true;
  const choice = decision ?? (await askAbout(view, parent, isLost));
  if (choice === "outdated") {
    await pendingSaves.get(page.id)?.promise;
    return mayClose(view, parent);
  }
  if (choice === "save") return saveInView(view, false);
  if (choice !== "discard") return false;
  if (view.bound) await giveUpCopy(view.bound);
  return true;
}

/** Asks the person. The question is closed if an agent saves the changes meanwhile. */
async function askAbout(
  view: SheetsView,
  parent: DesktopWindow,
  isLost: boolean,
): Promise<CloseDecision | "outdated" | undefined> {
  // The view may be hidden.
  const path = view.bound?.target?.path;
  const known = view.pendingEdits ? "此工作簿有未保存的更改。" : "此工作簿没有响应，可能有未保存的更改。";
  const question = new AbortController();
  if (!isLost) questions.set(view.page.id, question);
  view.isAskedToClose = true;
  const answer = requireRuntime().options.app.dialogs.showMessageBox(
    {
      signal: question.signal,
      type: "warning",
      message: isLost ? "此工作簿的文件已被移动或删除。" : known,
      detail: path ? `关闭前是否保存“${fileNameOf(path)}”？` : "关闭前是否保存？",
      buttons: ["保存", "不保存", "取消"],
      cancelButton: 2,
    },
    parent,
  );
  const { button } = await answer.finally(() => {
    questions.delete(view.page.id);
    view.isAskedToClose = false;
  });
  return question.signal.aborted ? "outdated" : (["save", "discard"] as const)[button];
}

/** The time after which a silent page counts as hanging. Processing millions of changes takes less. */
const SILENCE_MS = 60_000;
const LISTEN_MS = 1000;

/**
 * Lets the view save. It may ask for a file name, so there is no time limit as long as the page responds. If it
 * disappears or hangs, nothing was saved.
 */
async function saveInView(view: SheetsView, staysOpen: boolean): Promise<boolean> {
  const { page, talk } = view;
  // A save that is already running is not enough: it lacks later changes and, if an agent asks for this one, the text
  // that is being typed.
  for (let earlier = pendingSaves.get(page.id); earlier; earlier = pendingSaves.get(page.id)) await earlier.promise;
  // A page that has gone meanwhile sends no more events.
  if (page.isDestroyed || page.isCrashed) return false;
  const saved = deferred<boolean>();
  const subscriptions = (["destroyed", "renderer-gone", "navigated"] as const).map((event) =>
    page.on(event, () => saved.resolve(false)),
  );
  talk.lastAt = Date.now();
  const listening = setInterval(() => {
    if (talk.requests > 0 || Date.now() - talk.lastAt < SILENCE_MS) return;
    log("a workbook's page does not answer, and has not saved", "WARN");
    saved.resolve(false);
  }, LISTEN_MS);
  pendingSaves.set(page.id, saved);
  view.isSavedForAgent = staysOpen;
  page.send(WORKBOOK_CHANNELS.closeSaveRequest, staysOpen);
  try {
    return await saved.promise;
  } finally {
    clearInterval(listening);
    view.isSavedForAgent = false;
    pendingSaves.delete(page.id);
    for (const unsubscribe of subscriptions) unsubscribe();
  }
}

type SavedForAgent =
  | { readonly path: string }
  /** The person has cancelled, another program has changed the file, or the file could not be written. */
  | { readonly failure: "cancelled" | "changed elsewhere" | "failed" };

/** Saves a workbook after an agent has finished its work. Returns the written file. */
export async function requestSheetsSave(page: DesktopPage): Promise<SavedForAgent> {
  const view = viewOf(page);
  const before = new Set(view.saves.keys());
  const path = (await saveInView(view, true)) ? view.bound?.target?.path : undefined;
  if (path !== undefined) return { path };
  const result = [...view.saves].findLast(([saveId]) => !before.has(saveId))?.[1].result;
  if (result?.status === "dialog-canceled" || result?.status === "reload-requested") return { failure: "cancelled" };
  const isChanged = result?.status === "precommit-failed" && result.code === "EXTERNAL_MODIFICATION";
  return { failure: isChanged ? "changed elsewhere" : "failed" };
}

export function listenForCloseSaves(messages: MessageHub<DesktopPage>): Unsubscribe {
  return messages.on(WORKBOOK_CHANNELS.reportCloseSaveResult, ({ page }: Sender<DesktopPage>, saved) =>
    pendingSaves.get(page.id)?.resolve(saved === true),
  );
}

export function listenForReportedChanges(messages: MessageHub<DesktopPage>): Unsubscribe {
  return messages.on(WORKBOOK_CHANNELS.reportChangesTold, ({ page }: Sender<DesktopPage>) =>
    pendingAnswers.get(page.id)?.resolve(true),
  );
}

/** Receives the number of unsaved changes. If there are none, the recovery copy is outdated. */
export function listenForPendingEdits(messages: MessageHub<DesktopPage>): Unsubscribe {
  return messages.on(WORKBOOK_CHANNELS.notifyPendingEdits, ({ page }: Sender<DesktopPage>, count) => {
    const view = requireRuntime().views.get(page.id);
    if (!view || typeof count !== "number" || !(count >= 0)) return;
    const { bound, opening, queued } = view;
    if (count === 0 && view.pendingEdits && bound) void ended(dropOutdatedCopy(bound));
    // A new change means that the person continues with the workbook, unless another one is about to replace it.
    if (count > 0 && bound && opening === undefined && queued === undefined) bound.isGivenUp = false;
    view.pendingEdits = count;
    if (count === 0) questions.get(page.id)?.abort();
  });
}
