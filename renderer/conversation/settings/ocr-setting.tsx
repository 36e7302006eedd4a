import { useEffect } from "react";
import { Switch } from "../../ui-kit/index.ts";
import { useOffers } from "../backend-access/index.ts";
import { OCR_TOOLS, ocrTools } from "./ocr-tools.ts";
import { SettingsSection } from "./settings-section.tsx";

/** A switch for each tool that reads the text in pictures. */
export function OcrSetting() {
  const isOffered = useOffers("textRecognition");
  const { value, isSaving } = ocrTools.useSetting();
  useEffect(() => {
    if (isOffered) void ocrTools.load();
  }, [isOffered]);
  if (!isOffered || !value) return null;
  return OCR_TOOLS.map(({ id, title, description }) => (
    <SettingsSection
      key={id}
      title={title()}
      description={description()}
      explanation={description()}
      action={
        <Switch
          aria-label={title()}
          checked={value[id]}
          disabled={isSaving}
          onChange={(isOn) => void ocrTools.change({ ...value, [id]: isOn })}
        />
      }
    />
  ));
}
