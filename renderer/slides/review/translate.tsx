import { useState } from "react";
import { defineMessages, PopupCommand, type PopupContent, RadioGroup } from "../../ui-kit/index.ts";
import { api, editor, runtime, selectedSlideIndices, useEditor } from "../editor/index.ts";
import { sendToConversation } from "./conversation.ts";
import styles from "./review.module.css";
import { LANGUAGE_NAMES, type TranslationScope, translationRequest } from "./translation-request.ts";

const t = defineMessages({
  scope: ["翻译范围", "Translation scope"],
  current: ["单页翻译", "Current page"],
  selected: ["批量翻译", "Selected pages"],
  deck: ["整本翻译", "Whole deck"],
  pages: ["页码：{numbers}", " Slides: {numbers}"],
  into: ["翻译为", "Translate into"],
});

async function requestSlideTranslation(scope: TranslationScope, code: string, name: string): Promise<void> {
  const state = editor.getState();
  const place = {
    slideIds: state.slides.map(({ slideId = "" }) => slideId),
    current: state.current,
    selected: selectedSlideIndices(state),
    pageLanguage: await api.getLanguage(),
  };
  const request = translationRequest(scope, { code, name }, place);
  const pages = scope === "selected" ? t.pages({ numbers: place.selected.map((index) => index + 1).join(", ") }) : "";
  await sendToConversation(request.prompt + pages, () => runtime.requestAiPreset(request));
}

interface ScopeMenuProps {
  readonly scope: TranslationScope;
  readonly selectedCount: number;
  readonly onChange: (scope: TranslationScope) => void;
}

function TranslateScopeMenu({ scope, selectedCount, onChange }: ScopeMenuProps) {
  const isOne = selectedCount < 2;
  const options = [
    { value: "current", label: t.current() },
    { value: "selected", label: isOne ? t.selected() : `${t.selected()} (${selectedCount})`, disabled: isOne },
    { value: "deck", label: t.deck() },
  ] as const;
  return (
    <>
      <div className={styles.heading}>{t.scope()}</div>
      <RadioGroup label={t.scope()} className={styles.scopes} value={scope} options={options} onChange={onChange} />
    </>
  );
}

export const TranslatePopup: PopupContent = ({ close }) => {
  const selectedCount = useEditor((state) => selectedSlideIndices(state).length);
  const [scope, setScope] = useState<TranslationScope>(selectedCount > 1 ? "selected" : "current");
  return (
    <>
      <TranslateScopeMenu scope={scope} selectedCount={selectedCount} onChange={setScope} />
      <div className={styles.heading}>{t.into()}</div>
      {Object.entries(LANGUAGE_NAMES).map(([code, label]) => (
        <PopupCommand
          key={code}
          close={close}
          command={{ id: `review.translate.${code}`, label, run: () => requestSlideTranslation(scope, code, label()) }}
        />
      ))}
    </>
  );
};
