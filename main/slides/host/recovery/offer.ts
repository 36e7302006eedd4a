/** Tells the person about crash protection: that it has saved work, or that it is off. */
import { realpath } from "node:fs/promises";
import { basename, join } from "node:path";
import { captureDiskStamp, isRewritten, liesInFolder } from "../../../../machine/index.ts";
import { type AbandonedWork, reviewAbandonedWork } from "../../../../pptx-runtime/persistence/index.ts";
import { ended, stemOf } from "../../../../shared/index.ts";
import { showError } from "../dialogs/error-box.ts";
import { ask, type Question } from "../dialogs/questions.ts";
import { findEditorOf } from "../documents/opened-again.ts";
import { canonicalDeckPath, isDraftName } from "../files/deck-files.ts";
import type { SaveOrigin, SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { accessOf, frontWindow, writingEditors } from "../state/lookups.ts";
import { refreshHostedDisplay } from "../surface/events.ts";
import { exportRecoveryCopy } from "./export-copy.ts";

/** Opens the deck, wherever this program shows decks. */
type OpenDeck = (path: string) => Promise<unknown>;

type Answer = "return" | "export" | "remove" | "keep";

type FileState = "as-it-was" | "saved-soon" | "outrun" | "missing" | "never-saved" | "draft-missing";

const DETAILS: Record<FileState, string> = {
  "as-it-was": "恢复后会打开该演示文稿，其中的更改仍待保存；在你保存之前，原文件不会被改动。",
  "saved-soon": "恢复后会打开该演示文稿。自动保存已开启，其中的更改稍后会写入原文件；要保留原文件，请选择另存为副本。",
  outrun: "文件此后又被更改过。恢复后会打开当时未保存的内容，保存时会先询问是否覆盖文件。",
  missing: "原文件已被移动或删除，可以把恢复的内容另存为新的 PPTX 文件。",
  "never-saved": "它从未保存过。恢复后会打开该演示文稿，保存时可选择位置。",
  "draft-missing": "它从未保存过，可以把恢复的内容另存为新的 PPTX 文件。",
};

async function stateOfFile({ preferences }: SlidesHost, { path, diskStamp }: AbandonedWork): Promise<FileState> {
  // If the drive doesn't respond, the file counts as missing.
  const stamp = path === undefined ? undefined : await captureDiskStamp(path).catch(() => undefined);
  if (path === undefined || isDraftName(basename(path))) return stamp ? "never-saved" : "draft-missing";
  if (!stamp) return "missing";
  if (diskStamp && isRewritten(diskStamp, stamp)) return "outrun";
  return (await preferences.getAutoSave()).enabled ? "saved-soon" : "as-it-was";
}

/**
 * The question about recovered work. It names the deck, since several may be offered in a row and nobody should discard
 * blindly.
 */
function recoveredWork(deck: string, file: FileState): Question<Answer> {
  const choices = [
    ["恢复", "return"],
    ["另存为副本…", "export"],
    ["放弃", "remove"],
  ] as const;
  return {
    type: "warning",
    title: "恢复未保存的更改",
    message: `上次运行结束时，“${deck}”有更改尚未保存。`,
    detail: DETAILS[file],
    choices: file === "missing" || file === "draft-missing" ? choices.slice(1) : choices,
    dismissal: ["稍后", "keep"],
  };
}

function unreadableWork(folder: string): Question<"remove" | "keep"> {
  return {
    type: "warning",
    title: "恢复未保存的更改",
    message: "上次运行留下的一份恢复数据无法读取。",
    detail: `其中可能有尚未保存的更改。数据保留在：${folder}`,
    choices: [["删除", "remove"]],
    dismissal: ["保留", "keep"],
    defaultsToDismissal: true,
  };
}

/**
 * Offers recovered work. Each way of starting the program calls this once, when its first windows are open. Never
 * fails.
 */
export async function offerRecoveredWork(host: SlidesHost, open: OpenDeck): Promise<void> {
  const hadWindow = frontWindow(host) !== undefined;
  // People who have closed all windows meanwhile want to leave, and are asked at the next start.
  const isWanted = () => host.phase === "active" && (!hadWindow || frontWindow(host) !== undefined);
  await Promise.allSettled(writingEditors(host).map(({ mounted }) => mounted.promise));
  await reviewAbandonedWork(host.generations, {
    offer: (work) => offer(host, work, open, isWanted),
    onUnreadable(recoveryId, error) {
      logHost(`recovery data ${recoveryId} is kept as it is: ${error}`, "ERROR");
      if (!isWanted()) return "keep";
      return ask(host, unreadableWork(join(host.generations.rootDirectory, recoveryId)), frontWindow(host));
    },
  }).catch((error) => logHost(`recovery data could not be looked through: ${error}`, "ERROR"));
}

async function offer(
  host: SlidesHost,
  work: AbandonedWork,
  open: OpenDeck,
  isWanted: () => boolean,
): Promise<"remove" | "keep"> {
  const fileName = basename(work.path ?? "");
  const deck = !fileName || isDraftName(fileName) ? "未命名演示文稿" : fileName;
  while (isWanted()) {
    const answer = await ask(host, recoveredWork(deck, await stateOfFile(host, work)), frontWindow(host));
    if (answer === "keep" || answer === "remove") return answer;
    if (answer === "export") {
      const copy = await exportRecoveryCopy(host, stemOf(deck), async () => work.bytes);
      if (!copy) continue;
      await host.recentFiles.add(copy.outputPath);
      return "remove";
    }
    try {
      await returnToDeck(host, work, open);
      return "remove";
    } catch (error) {
      if (isWanted()) await showError(host, "无法恢复未保存的更改", error, frontWindow(host));
    }
  }
  return "keep";
}

/** Opens recovered work. Resolves when it is in the recovery store again, as changes of the newly opened deck. */
async function returnToDeck(host: SlidesHost, work: AbandonedWork, open: OpenDeck): Promise<void> {
  const path = await canonicalDeckPath(work.path ?? "");
  const origin = await grantAgain(host, path, work);
  await open(path);
  const editor = findEditorOf(host, path);
  await editor?.mounted.promise;
  const access = editor && accessOf(host, editor);
  if (!editor || access === undefined) throw new Error("演示文稿没有打开。");
  const { actorId } = editor.actor;
  if (origin && !host.saveOrigins.has(actorId)) host.saveOrigins.set(actorId, origin);
  await host.workspace.returnRecoveredWork(access, work);
  editor.file = { ...editor.file, isRecovered: true };
  refreshHostedDisplay(host, editor);
  await host.workspace.checkpointRecovery(access);
}

/** Gives a recovered document its earlier save origin. If that isn't valid any more, saving asks for a file. */
async function grantAgain(
  { savePolicy }: SlidesHost,
  path: string,
  { saveGrant }: AbandonedWork,
): Promise<SaveOrigin | undefined> {
  if (!saveGrant) return undefined;
  const { threadId } = saveGrant;
  try {
    const workspacePath = await realpath(saveGrant.workspacePath);
    // After the first save, the document's file is in the output folder.
    const sourceRole = liesInFolder(path, join(workspacePath, "output")) ? "output" : saveGrant.sourceRole;
    await savePolicy.registerSource(path, { ...saveGrant, workspacePath, sourceRole });
    return threadId === undefined ? undefined : { threadId, workspacePath };
  } catch (error) {
    logHost(`recovered work has lost its conversation's folder: ${error}`, "WARN");
    return undefined;
  }
}

export function reportProtectionLost(host: SlidesHost, cause: unknown): void {
  logHost(`crash protection is off: ${cause}`, "ERROR");
  if (host.hasReportedProtectionLost || host.phase !== "active") return;
  host.hasReportedProtectionLost = true;
  const detail = "无法写入恢复数据。仍可照常编辑和保存，但程序意外退出时，未保存的更改将会丢失。";
  const box = { type: "warning" as const, message: "崩溃保护已关闭。", detail, buttons: ["确定"] };
  void ended(host.dialogs.showMessageBox(box, frontWindow(host)));
}
