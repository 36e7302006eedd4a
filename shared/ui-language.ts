/** The languages that the program's own texts are written in. */
export type UiLanguage = "zh" | "en";

/** Chinese for tags such as "zh-CN" and "zh_TW.UTF-8", and English for all others. */
export function uiLanguageOf(tag: string): UiLanguage {
  return /^zh(?![a-z])/i.test(tag) ? "zh" : "en";
}
