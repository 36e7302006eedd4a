/** Determines the language of the shell's own texts. */
import { type UiLanguage, uiLanguageOf } from "../../shared/index.ts";
import type { ShellHost } from "./host.ts";

/** The language of menus that the system draws: the system's own on macOS, and Chinese elsewhere. */
export async function systemMenuLocale({ app, installation }: ShellHost): Promise<UiLanguage> {
  return installation.system === "darwin" ? uiLanguageOf(await app.system.locale()) : "zh";
}
