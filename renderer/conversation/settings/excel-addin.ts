/** Installing the add-in for Excel, and starting an Excel that shows it. Each tells the person how it went. */
import { type ExcelAddinStatus, ExcelAddinStatusSchema } from "../../../shared/conversation/index.ts";
import { confirm, toast } from "../../ui-kit/index.ts";
import { invokeDesktopChannel as ask } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

const statusIn = (answer: unknown) => ExcelAddinStatusSchema.parse(answer).status;

export async function excelAddinStatus(): Promise<ExcelAddinStatus> {
  const status = statusIn(await ask("officeAddin.getStatus"));
  // Since the program's last update it may lie elsewhere.
  return status === "ready" ? statusIn(await ask("officeAddin.syncManifest")) : status;
}

export async function installAddin(): Promise<void> {
  if (!(await confirm({ title: t.installTitle(), message: t.installText(), confirmLabel: t.install() }))) return;
  const status = await ask("officeAddin.provision").then(statusIn, () => "absent");
  if (status !== "ready" && status !== "waiting-for-excel")
    return reportErrorToast(t.notInstalledText(), { fallbackTitle: t.notInstalled() });
  toast(t.installed(), { tone: "success" });
  if (status === "waiting-for-excel") await restartExcel();
}

export async function removeAddin(): Promise<void> {
  await ask("officeAddin.remove").catch((error) => reportErrorToast(error, { fallbackTitle: t.notRemoved() }));
}

export async function openExcel(): Promise<void> {
  const { succeeded, status } = await ask("officeAddin.launchExcel");
  if (status === "restart-required") return restartExcel();
  if (!succeeded) reportErrorToast(t.notOpenedText(), { fallbackTitle: t.notOpened() });
}

/** An Excel that runs doesn't look for new add-ins. */
async function restartExcel(): Promise<void> {
  if (!(await confirm({ title: t.restartTitle(), message: t.restartText(), confirmLabel: t.restartExcel() }))) return;
  const { succeeded } = await ask("officeAddin.restartExcel");
  if (!succeeded) reportErrorToast(t.notRestartedText(), { fallbackTitle: t.notRestarted(), duration: 15_000 });
}
