import { useEffect, useState } from "react";
import type { ExcelAddinStatus } from "../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../shared/index.ts";
import { Button } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { excelAddinStatus, installAddin, openExcel, removeAddin } from "./excel-addin.ts";
import styles from "./settings.module.css";
import { SettingsSection } from "./settings-section.tsx";
import { t } from "./texts.ts";

/** Shown only where there is an Excel, and an add-in for it. */
export function ExcelAddinSetting() {
  const [status, setStatus] = useState<ExcelAddinStatus>("unavailable");
  const [busy, setBusy] = useState<string>();
  useEffect(() => runUnobserved(async () => setStatus(await excelAddinStatus())), []);
  if (status === "unavailable") return null;

  /** One at a time, since Windows and Excel may wait for an answer. */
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
