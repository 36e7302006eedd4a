/** The language of the views, and of the engine's own questions. */
import type { UiLanguage } from "../../shared/index.ts";

let current: UiLanguage = "zh";

export function setUiLang(lang: UiLanguage): void {
  current = lang;
}

export function uiLang(): UiLanguage {
  return current;
}
