/** The language of the views, and of what the engine itself asks people. */

export type UiLang = "zh" | "en";

let current: UiLang = "zh";

/** Of a language tag such as "zh-CN" or "en_US.UTF-8". */
export function normalizeLang(tag: string): UiLang {
  return /^zh\b/i.test(tag.replace("_", "-")) ? "zh" : "en";
}

export function setUiLang(lang: UiLang): void {
  current = lang;
}

export function uiLang(): UiLang {
  return current;
}
