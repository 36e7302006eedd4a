import { useEffect, useState } from "react";
import { ended } from "../../../../shared/index.ts";
import { Switch } from "../../../ui-kit/index.ts";
import { BackendError, callBackend, useOffers } from "../../backend-access/index.ts";
import { reportUnsaved } from "../change.ts";
import { SettingsSection } from "../settings-section.tsx";
import { loadConsent, setModelImprovementConsent, useConsent } from "./consent.ts";
import { SelfEvolutionSetting } from "./self-evolution-setting.tsx";
import { t } from "./texts.ts";

function WatermarkSetting({ active }: { readonly active: boolean }) {
  const { enabled, loading, submitting, setEnabled } = useWatermarkSwitch(active);
  async function change(value: boolean) {
    const outcome = await setEnabled(value);
    if (outcome === "ok") return;
    reportUnsaved(outcome === "not-modifiable" ? t.notModifiable() : t.tryAgain());
  }
  return (
    <SettingsSection
      title={t.watermark()}
      description={t.watermarkText()}
      action={
        <Switch aria-label={t.watermark()} checked={enabled} disabled={loading || submitting} onChange={change} />
      }
    />
  );
}

function ModelImprovementSetting() {
  const { enabled, busy } = useConsent();
  useEffect(() => void ended(loadConsent()), []);
  if (enabled === undefined) return null;
  return (
    <SettingsSection
      title={t.improvement()}
      description={t.improvementText()}
      action={
        <Switch aria-label={t.improvement()} checked={enabled} disabled={busy} onChange={setModelImprovementConsent} />
      }
    />
  );
}

export function PrivacySettings({ active }: { readonly active: boolean }) {
  const canSendData = useOffers("analytics");
  return (
    <>
      {canSendData && <ModelImprovementSetting />}
      <WatermarkSetting active={active} />
      <SelfEvolutionSetting />
    </>
  );
}

function useWatermarkSwitch(enabled = true) {
  const [isOn, setOn] = useState(false);
  const [loading, setLoading] = useState(true);
  const [submitting, setSubmitting] = useState(false);
  useEffect(() => {
    if (!enabled) return;
    const view = new AbortController();
    const { signal } = view;
    setLoading(true);
    callBackend("watermark", {}, { signal })
      .then(({ waterMarkSwitch }) => !signal.aborted && setOn(waterMarkSwitch === true))
      .catch(() => undefined)
      .finally(() => !signal.aborted && setLoading(false));
    return () => view.abort();
  }, [enabled]);

  async function setEnabled(value: boolean): Promise<"ok" | "not-modifiable" | "error"> {
    setSubmitting(true);
    try {
      const { waterMarkSwitch } = await callBackend("setWatermark", { body: { waterMarkSwitch: value } });
      setOn(waterMarkSwitch === true);
      return "ok";
    } catch (error) {
      return error instanceof BackendError && error.status === 403 ? "not-modifiable" : "error";
    } finally {
      setSubmitting(false);
    }
  }
  return { enabled: isOn, loading, submitting, setEnabled };
}
