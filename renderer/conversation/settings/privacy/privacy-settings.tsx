import { BackendError, callBackend, useOffers } from "../../backend-access/index.ts";
import { createSetting } from "../setting.ts";
import { SettingsSwitchSection } from "../settings-section.tsx";
import { consent } from "./consent.ts";
import { SelfEvolutionSetting } from "./self-evolution-setting.tsx";
import { t } from "./texts.ts";

const watermark = createSetting({
  read: async () => (await callBackend("watermark")).waterMarkSwitch,
  async write(value: boolean) {
    try {
      return (await callBackend("setWatermark", { body: { waterMarkSwitch: value } })).waterMarkSwitch;
    } catch (cause) {
      const isRefused = cause instanceof BackendError && cause.status === 403;
      throw new Error(isRefused ? t.notModifiable() : t.tryAgain(), { cause });
    }
  },
});

export function PrivacySettings() {
  const canSendData = useOffers("analytics");
  return (
    <>
      {canSendData && (
        <SettingsSwitchSection setting={consent} title={t.improvement()} description={t.improvementText()} />
      )}
      <SettingsSwitchSection setting={watermark} title={t.watermark()} description={t.watermarkText()} />
      <SelfEvolutionSetting />
    </>
  );
}
