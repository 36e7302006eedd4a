import {
  describeUpdateAttemptFailure,
  isReportableUpdateFailure,
  readPendingUpdateAttempt,
} from "../../services/index.ts";
import { logMain, tryOrLog } from "../log.ts";
import type { Launcher } from "../state.ts";

const TITLE = "上次版本更新未完成";

/** Tells the person once that the last update failed, unless that version is installed by now. */
export function consumePendingUpdateAttempt({ app, development, installation, mainWindow }: Launcher): Promise<void> {
  return tryOrLog("update attempt report", async () => {
    const record = development ? undefined : readPendingUpdateAttempt();
    if (!record || !isReportableUpdateFailure(record, installation.version)) return;
    const { stage, expectedVersion } = record;
    logMain(`reporting failed update attempt: stage=${stage} expected=${expectedVersion}`, "WARN");
    const message = `${TITLE}（${describeUpdateAttemptFailure(record)}），可稍后重试更新。`;
    const box = { type: "warning", title: TITLE, message, buttons: ["确定"] } as const;
    await app.dialogs.showMessageBox(box, mainWindow.getMainWindow());
  });
}
