/** A workbook from the file manager would need a window of its own, and there is none: the person is told so. */
import { isSchemeUri } from "../../base/index.ts";
import { logMain } from "../log.ts";
import type { Launcher } from "../state.ts";

const MIN_MS_BETWEEN_WARNINGS = 2000;
let lastXlsxOpenWarningAt = 0;

export function refuseWorkbooks({ app, quitting }: Launcher, args: readonly string[]): void {
  if (!args.some((arg) => /\.xlsx$/i.test(arg) && !arg.startsWith("--") && !isSchemeUri(arg))) return;
  logMain(`XLSX activation rejected: ${quitting ? "XLSX_OPEN_SHUTTING_DOWN" : "XLSX_HOST_UNAVAILABLE"}`, "WARN");
  if (Date.now() - lastXlsxOpenWarningAt < MIN_MS_BETWEEN_WARNINGS) return;
  lastXlsxOpenWarningAt = Date.now();
  const message = quitting
    ? "应用正在退出，请稍后重新打开。"
    : "当前版本未启用独立窗口模式，暂不支持从系统关联打开 .xlsx 文件。";
  app
    .start()
    .then(() => app.dialogs.showMessageBox({ type: "warning", title: "无法打开工作簿", message }))
    .catch(() => logMain("XLSX activation warning dialog unavailable", "WARN"));
}
