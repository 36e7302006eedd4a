import { useEffect, useState } from "react";
import { type ExcelAddinStatus, ExcelAddinStatusSchema } from "../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../shared/index.ts";
import { Button, confirm, toast } from "../../ui-kit/index.ts";
import { invokeDesktopChannel as ask } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import styles from "./settings.module.css";
import { SettingsSection } from "./settings-section.tsx";
import { t } from "./texts.ts";

const statusIn = (answer: unknown) => ExcelAddinStatusSchema.parse(answer).status;

/** Is shown only where Excel is installed, and there is an add-in for it. */
export function ExcelAddinSetting() {
  const [status, setStatus] = useState<ExcelAddinStatus>("unavailable");
  const [busy, setBusy] = useState<string>();
  useEffect(() => runUnobserved(async () => setStatus(await excelAddinStatus())), []);
  if (status === "unavailable") return null;

  /** Runs one action at a time, since Windows and Excel may ask the person for confirmation. */
  async function run(label: string, act: () => Promise<void>) {
    setBusy(label);
    await act().catch(reportErrorToast);
    setStatus(await excelAddinStatus().catch(() => status));
    setBusy(undefined);
  }
  const button = (label: string, act: () => Promise<void>) => (
    <Button loading={busy === label} disabled={busy !== undefined && busy !== label} onClick={() => run(label, act)}>
      {label}
    </Button>
  );
  return (
    <SettingsSection
      title={t.excelAddin()}
      description={t.excelAddinText()}
      action={
        <div className={styles.actions}>
          {status === "ready" ? (
            <>
              {button(t.removeAddin(), removeAddin)}
              {button(t.openExcel(), openExcel)}
            </>
          ) : (
            button(t.install(), installAddin)
          )}
        </div>
      }
    />
  );
}

/** The state of the add-in, brought up to date. */
async function excelAddinStatus(): Promise<ExcelAddinStatus> {
  const status = statusIn(await ask("officeAddin.getStatus"));
  // The program's last update may have moved the add-in's files.
  return status === "ready" ? statusIn(await ask("officeAddin.syncManifest")) : status;
}

async function installAddin(): Promise<void> {
  if (!(await confirm({ title: t.installTitle(), message: t.installText(), confirmLabel: t.install() }))) return;
  const status = await ask("officeAddin.provision").then(statusIn, () => "absent");
  if (status !== "ready" && status !== "waiting-for-excel")
    return reportErrorToast(t.notInstalledText(), { fallbackTitle: t.notInstalled() });
  toast(t.installed(), { tone: "success" });
  if (status === "waiting-for-excel") await restartExcel();
}

async function removeAddin(): Promise<void> {
  await ask("officeAddin.remove").catch((error) => reportErrorToast(error, { fallbackTitle: t.notRemoved() }));
}

async function openExcel(): Promise<void> {
  const { succeeded, status } = await ask("officeAddin.launchExcel");
  if (status === "restart-required") return restartExcel();
  if (!succeeded) reportErrorToast(t.notOpenedText(), { fallbackTitle: t.notOpened() });
}

/** Restarts Excel, because it looks for new add-ins only when it starts. */
async function restartExcel(): Promise<void> {
  if (!(await confirm({ title: t.restartTitle(), message: t.restartText(), confirmLabel: t.restartExcel() }))) return;
  const { succeeded } = await ask("officeAddin.restartExcel");
  if (!succeeded) reportErrorToast(t.notRestartedText(), { fallbackTitle: t.notRestarted(), duration: 15_000 });
}
