/** Unsaved work that an earlier run left is offered when its file is opened, or with the next new workbook. */
import { realpath, stat } from "node:fs/promises";
import { basename } from "node:path";
import type { DesktopPage } from "@quorvel/desktop";
import { unlessMissing } from "../../../pptx-runtime/host-services/index.ts";
import { type CopyToRestore, NEW_WORKBOOK } from "../sessions/opening.ts";
import { requireRuntime, viewOf } from "../state/runtime.ts";
import type { SheetsView } from "../state/view.ts";
import { type CopyRecord, copyPathFor, findCopy, findCopyOfNewWorkbook, removeCopy } from "./copies.ts";
import { askInView } from "./prompts.ts";

/** The copy to open, if the user wants it; "cancel" when the user doesn't want to decide. */
type Offer = CopyToRestore | "cancel" | undefined;

export async function offerCopy(view: SheetsView, given: string | undefined): Promise<Offer> {
  if (given === undefined) {
    const copy = await findCopyOfNewWorkbook();
    const answer = copy && (await offer(view, copy, NEW_WORKBOOK, 0));
    // It can wait for another new workbook.
    return answer === "cancel" ? undefined : answer;
  }
  const path = await unlessMissing(realpath(given));
  // While another view shows the file, the copy is of this run.
  if (path === undefined || isShown(path)) return undefined;
  const copy = await findCopy(path);
  return copy && offer(view, copy, basename(path), (await stat(path)).mtimeMs);
}

async function offer(view: SheetsView, copy: CopyRecord, fileName: string, changedAtMs: number): Promise<Offer> {
  const { key, baseDigest, savedAtMs } = copy;
  const copyPath = copyPathFor(key);
  if (await unlessMissing(stat(copyPath))) {
    // A save asks too before it replaces what the file holds by now.
    const isOutrun = changedAtMs > savedAtMs;
    const restores = await askInView(view, {
      title: "恢复未保存的更改",
      body: isOutrun
        ? "上次关闭前有更改尚未保存到此工作簿，而文件此后又被更改过。是否恢复当时未保存的内容？"
        : "上次关闭前有更改尚未保存到此工作簿。是否恢复？",
      restoreLabel: "恢复",
      discardLabel: "放弃更改",
      ...{ fileName, savedAtMs },
    });
    if (restores === null) return "cancel";
    if (restores) return { key, baseDigest };
  }
  await removeCopy(key);
  return undefined;
}

/** Whether a copy made since then is offered should the view open its file anew. */
export async function hasSheetsCopySince(page: DesktopPage, sinceMs: number): Promise<boolean> {
  const { bound } = viewOf(page);
  const copy = bound && (await findCopy(bound.copyKey));
  return copy !== undefined && copy.savedAtMs > sinceMs;
}

function isShown(path: string): boolean {
  return [...requireRuntime().views.values()].some(({ bound }) => bound?.file.path === path);
}
