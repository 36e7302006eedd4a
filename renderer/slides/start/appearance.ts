/** The language and the theme are the application's. */
import type { Theme } from "../../../pptx-runtime/contract/index.ts";
import { chooseTheme, setLanguage } from "../../ui-kit/index.ts";
import { api } from "../editor/index.ts";

export async function followAppearance(): Promise<void> {
  // Each is followed as soon as it is known, since it may change while the other one is still awaited.
  const language = api.getLanguage().catch(() => "zh");
  const theme = api.getTheme().catch((): Theme => "system");
  await Promise.all([
    language.then((first) => {
      setLanguage(first);
      api.onLanguageChanged(setLanguage);
    }),
    theme.then((first) => api.onThemeChanged(followTheme(first))),
  ]);
}

/** Sets the theme, and returns a function that changes it. If there is no host to ask, "system" is used. */
export function followTheme(first: Theme): (next: Theme) => void {
  const systemIsDark = matchMedia("(prefers-color-scheme: dark)");
  let theme = first;
  const show = (next: Theme) => {
    theme = next;
    const chosen = theme === "system" ? (systemIsDark.matches ? "dark" : "light") : theme;
    // The theme is stored, so that the next start need not ask before it draws.
    chooseTheme(chosen === "light" ? "business" : chosen);
  };
  show(theme);
  systemIsDark.addEventListener("change", () => show(theme));
  return show;
}
