import { IconButton, Menu, type MenuEntry } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { shownDeckTab, useShownDeckPath } from "./deck-tabs.ts";
import { sendBesideDeck } from "./sending.ts";
import { control, residentHandle, surfaceControl } from "./surface-control.ts";
import { t } from "./texts.ts";

/** The languages with the codes that are sent. */
const LANGUAGES = [
  ["en", t.english],
  ["zh-CN", t.simplifiedChinese],
  ["zh-TW", t.traditionalChinese],
  ["ja", t.japanese],
  ["ko", t.korean],
  ["fr", t.french],
  ["de", t.german],
  ["es", t.spanish],
] as const;

/** Translates the pages that are selected in the editor beside the thread, or else the page that is visible there. */
async function translate(threadId: string, targetLanguage: string, language: string): Promise<void> {
  const surface = residentHandle(shownDeckTab(threadId)?.surfaceId);
  const place = surface && (await control({ kind: "translation-selection", surface }));
  if (!surface || !place) throw new Error(t.switched());
  const selected = [...new Set(place.selectedSlideIds)];
  const isSeveral = selected.length > 1;
  await sendBesideDeck(threadId, {
    content: isSeveral ? t.translatePages({ n: selected.length, language }) : t.translatePage({ language }),
    pptxSurface: surface,
    toolVisibilityProfile: "pptx_translation",
    pptxTranslation: {
      scope: isSeveral ? "selected" : "current",
      targetLanguage,
      slideIds: isSeveral ? selected : [place.currentSlideId],
    },
  });
}

/** The menu by which the person has the presentation beside the thread translated by an agent. */
export function TranslateMenu({ threadId }: { readonly threadId: string }) {
  const isShown = useShownDeckPath(threadId) !== undefined;
  if (!isShown || !surfaceControl()) return null;
  const items = LANGUAGES.map(
    ([code, label]): MenuEntry<unknown> => ({
      id: `deck.translate.${code}`,
      label,
      run: () => translate(threadId, code, label()).catch(reportErrorToast),
    }),
  );
  return <Menu items={items} side="top" trigger={<IconButton icon="translate" label={t.translate()} />} />;
}
