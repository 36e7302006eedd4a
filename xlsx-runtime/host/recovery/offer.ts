/**
 * Offers unsaved work from an earlier run or a crashed page. This happens when the program starts and when the file is
 * opened. If the file no longer exists, the work is restored as a new workbook.
 */
import { realpath, stat } from "node:fs/promises";
import type { DesktopPage } from "@quorvel/desktop";
import { unlessMissing } from "../../../machine/index.ts";
import { ended, fileNameOf } from "../../../shared/index.ts";
import { digestOfFile } from "../saving/targets.ts";
import { type CopyToRestore, NEW_WORKBOOK } from "../sessions/opening.ts";
import { requireRuntime, viewOf } from "../state/runtime.ts";
import type { SheetsView } from "../state/view.ts";
import { type CopyRecord, copyPathFor, fileOfCopy, findCopy, listCopies, removeCopy } from "./copies.ts";
import { askInView } from "./prompts.ts";

/** The copy to be opened, if the person wants it. "cancel" if they don't want to decide. */
type Offer = CopyToRestore | "cancel" | undefined;

export interface UnsavedSheets {
  readonly name: string;
  /** Undefined for a new workbook, and if the file was moved or deleted. */
  readonly path: string | undefined;
  readonly hadFile: boolean;
  /** Whether the file was changed after the copy was made. */
  readonly isOutrun: boolean;
}

interface UnsavedSheetsHandlers {
  /** Asks the person. The signal is aborted when a view opens the file, since the person is then asked there. */
  decide(work: UnsavedSheets, signal: AbortSignal): Promise<"restore" | "discard" | "later">;
  /** Opens the file in a view, or a new workbook if there is no path. The view receives the unsaved work. */
  open(path: string | undefined): Promise<void>;
}

interface Review {
  readonly key: string;
  readonly asking: AbortController;
  readonly decided: Promise<unknown>;
  /** Settles when the person has answered in a view that has opened the file meanwhile. */
  elsewhere?: Promise<unknown>;
}

/** The question that the program is asking at its start. */
let review: Review | undefined;
/**
 * The person's answers. A new workbook receives a copy that they want to restore, and doesn't ask about the others
 * again.
 */
const answers = new Map<string, "restore" | "later">();

/**
 * Asks about the copies one after another. The oldest comes first, so that the latest workbook is in front at the end.
 */
export async function reviewUnsavedSheets({ decide, open }: UnsavedSheetsHandlers): Promise<void> {
  for (const copy of (await listCopies()).reverse()) {
    const { key } = copy;
    const [file, isThere] = await Promise.all([fileBehind(copy), hasBytes(copy)]);
    if (!isThere || isHeld(key)) continue;
    const work = { name: nameOf(copy), hadFile: fileOfCopy(copy) !== undefined, ...file };
    const asking = new AbortController();
    const decided = decide(work, asking.signal).then(async (answer) => {
      if (answer === "discard") await removeCopy(key);
      else answers.set(key, answer);
      return answer;
    });
    const current: Review = { key, asking, decided };
    review = current;
    try {
      const answer = await decided;
      // Otherwise the next question would cover that view.
      await current.elsewhere;
      if (answer === "restore") await open(file.path);
    } finally {
      review = undefined;
    }
  }
}

export async function offerCopy(view: SheetsView, given: string | undefined): Promise<Offer> {
  view.offeredKey = undefined;
  if (given === undefined) {
    const copy = await claimCopyWithoutFile(view);
    const answer = copy && (await offer(view, copy));
    // The copy can be offered again with another new workbook.
    return answer === "cancel" ? undefined : answer;
  }
  const path = await unlessMissing(realpath(given));
  // If another view shows the file, the copy has the changes of that view.
  if (path === undefined || isHeld(path)) return undefined;
  const asked = review?.key === path ? review : undefined;
  const answer = offerOnce(asked, view, path);
  if (asked) {
    asked.elsewhere = ended(answer);
    // The question may be in a window that is covered by this one.
    asked.asking.abort();
  }
  return answer;
}

async function offerOnce(asked: Review | undefined, view: SheetsView, path: string): Promise<Offer> {
  if (asked) await ended(asked.decided);
  const copy = await findCopy(path);
  return copy && offer(view, copy);
}

/** Reserves a copy for a view, since two new workbooks may be opened at the same time. */
async function claimCopyWithoutFile(view: SheetsView): Promise<CopyRecord | undefined> {
  const copies = await listCopies();
  const files = await Promise.all(copies.map(fileBehind));
  const free = copies.filter(({ key }, at) => files[at]?.path === undefined && !isHeld(key));
  const copy =
    free.find(({ key }) => answers.get(key) === "restore") ??
    free.find(({ key }) => key !== review?.key && !answers.has(key));
  view.offeredKey = copy?.key;
  return copy;
}

async function offer(view: SheetsView, copy: CopyRecord): Promise<Offer> {
  const { key, baseDigest, savedAtMs } = copy;
  const restore = { key, baseDigest, name: nameOf(copy) };
  view.offeredKey = key;
  if (await hasBytes(copy)) {
    const answer = answers.get(key);
    answers.delete(key);
    if (answer === "restore") return restore;
    // If the file was changed, saving will also ask before replacing it.
    const { isOutrun } = await fileBehind(copy);
    const restores = await askInView(view, {
      title: "恢复未保存的更改",
      body: isOutrun
        ? "上次关闭前有更改尚未保存到此工作簿，而文件此后又被更改过。是否恢复当时未保存的内容？"
        : "上次关闭前有更改尚未保存到此工作簿。是否恢复？",
      restoreLabel: "恢复",
      discardLabel: "放弃更改",
      fileName: restore.name,
      savedAtMs,
    });
    if (restores) return restore;
    view.offeredKey = undefined;
    if (restores === null) return "cancel";
  }
  await removeCopy(key);
  return undefined;
}

/** Whether there is a newer copy that would be offered if the view opened its file again. */
export async function hasSheetsCopySince(page: DesktopPage, sinceMs: number): Promise<boolean> {
  const { bound } = viewOf(page);
  const copy = bound && (await findCopy(bound.copyKey));
  return copy !== undefined && copy.savedAtMs > sinceMs;
}

const hasBytes = async ({ key }: CopyRecord) => (await unlessMissing(stat(copyPathFor(key)))) !== undefined;

const nameOf = (copy: CopyRecord) => fileNameOf(fileOfCopy(copy) ?? NEW_WORKBOOK);

/** If a drive doesn't respond, its files count as deleted. The work can then be saved elsewhere. */
async function fileBehind(copy: CopyRecord): Promise<Pick<UnsavedSheets, "path" | "isOutrun">> {
  const path = fileOfCopy(copy);
  const status = path === undefined ? undefined : await stat(path).catch(() => undefined);
  if (path === undefined || !status) return { path: undefined, isOutrun: false };
  return { path, isOutrun: status.mtimeMs > copy.savedAtMs || (await isRewritten(path, copy)) };
}

/**
 * Whether the file was changed after the copy was made. For an imported file, the copy has no digest for comparison.
 */
async function isRewritten(path: string, { baseDigest }: CopyRecord): Promise<boolean> {
  return /\.xls[xm]$/i.test(path) && (await digestOfFile(path).catch(() => baseDigest)) !== baseDigest;
}

/** Whether a view shows the workbook of the copy, or is asking about it. */
function isHeld(key: string): boolean {
  return [...requireRuntime().views.values()].some(
    ({ bound, offeredKey }) => key === bound?.copyKey || key === offeredKey,
  );
}
