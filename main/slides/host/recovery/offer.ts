/** What the user hears of crash protection: that it has kept something, or that it is off. */
import { reviewAbandonedWork } from "../../../../pptx-runtime/persistence/index.ts";
import { ended, stemOf } from "../../../../shared/index.ts";
import { ask, type Question } from "../dialogs/questions.ts";
import { isDraftName } from "../files/deck-files.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { frontWindow, writingEditors } from "../state/lookups.ts";
import { EXPORT_TEXTS, exportRecoveryCopy } from "./export-copy.ts";

/** It names the deck: several may be offered in a row, and nobody should discard blindly. */
function recoveredWork(deck: string): Question<"export" | "remove" | "keep"> {
  return {
    type: "warning",
    ...EXPORT_TEXTS,
    detail: `上次运行结束时，“${deck}”有更改尚未保存。可以把它们导出为新的 PPTX 文件；原文件不会被改动。`,
    choices: [
      ["导出副本", "export"],
      ["放弃", "remove"],
    ],
    dismissal: ["稍后", "keep"],
  };
}

/** For each entry to call once, when its first windows are open. It never fails. */
export async function offerRecoveredWork(host: SlidesHost): Promise<void> {
  await Promise.allSettled(writingEditors(host).map(({ mounted }) => mounted.promise));
  await reviewAbandonedWork(host.generations, {
    async offer({ fileName, bytes }) {
      const deck = fileName === undefined || isDraftName(fileName) ? "未命名演示文稿" : fileName;
      while (host.phase === "active") {
        const answer = await ask(host, recoveredWork(deck), frontWindow(host));
        if (answer !== "export") return answer;
        const copy = await exportRecoveryCopy(host, stemOf(deck), async () => bytes);
        if (!copy) continue;
        await host.recentFiles.add(copy.outputPath);
        return "remove";
      }
      return "keep";
    },
    onUnreadable: (recoveryId, error) => logHost(`recovery data ${recoveryId} is kept as it is: ${error}`, "ERROR"),
  }).catch((error) => logHost(`recovery data could not be looked through: ${error}`, "ERROR"));
}

export function reportProtectionLost(host: SlidesHost, cause: unknown): void {
  logHost(`crash protection is off: ${cause}`, "ERROR");
  if (host.hasReportedProtectionLost || host.phase !== "active") return;
  host.hasReportedProtectionLost = true;
  const detail = "无法写入恢复数据。仍可照常编辑和保存，但程序意外退出时，未保存的更改将会丢失。";
  const box = { type: "warning" as const, message: "崩溃保护已关闭。", detail, buttons: ["确定"] };
  void ended(host.dialogs.showMessageBox(box, frontWindow(host)));
}
