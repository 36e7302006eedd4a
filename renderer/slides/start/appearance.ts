/** The language and the theme are the application's. */
import type { Theme } from "../../../pptx-runtime/src/shared/index.ts";
import { applyTheme, setLanguage } from "../../ui-kit/index.ts";
import { api } from "../editor/index.ts";

export async function followAppearance(): Promise<void> {
  const systemIsDark = matchMedia("(prefers-color-scheme: dark)");
  const [language, firstTheme] = await Promise.all([
    api.getLanguage().catch(() => "zh"),
    api.getTheme().catch((): Theme => "system"),
  ]);
  let theme = firstTheme;
  const show = (next: Theme) => {
    theme = next;
    applyTheme(theme === "dark" || (theme === "system" && systemIsDark.matches) ? "dark" : "business");
  };
  setLanguage(language);
  show(theme);
  api.onLanguageChanged(setLanguage);
  api.onThemeChanged(show);
  systemIsDark.addEventListener("change", () => show(theme));
}
