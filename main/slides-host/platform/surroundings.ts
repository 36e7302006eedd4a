/** What the page learns of the machine: its language, its theme and the fonts that a page cannot find by itself. */
import type { Unsubscribe } from "@quorvel/desktop";
import { type Language, language } from "../../../pptx-runtime/src/shared/index.ts";
import { ended } from "../../../shared/index.ts";
import { sendPublicApiEvent } from "../messages/outgoing.ts";
import type { SlidesHost } from "../state/host.ts";
import type { PlatformMethods } from "./methods.ts";

/** The desktop tells of no change of language, so it is looked for. */
const LANGUAGE_POLL_MS = 2000;

/** The program has no theme setting of its own. */
const THEME_SOURCE = "system";

export const surroundingsMethods = {
  getLanguage: ({ host }) => currentPptxLanguage(host),
  getTheme: () => THEME_SOURCE,
  privateFontFaces: ({ host }) => host.renderResources.listPrivateFontFaces(),
  installedFontFamilies: ({ host }) => host.renderResources.installedFontFamilies(),
  privateFontData: ({ host }, id) => host.renderResources.getPrivateFontData(id) ?? null,
} satisfies PlatformMethods;

export function interfaceLanguage(locale: string): Language {
  return language.safeParse(locale.toLowerCase().split(/[-_]/)[0]).data ?? "en";
}

/** It begins with the first poll that finds an editor, so that a first window doesn't wait behind it. */
export function watchSurroundings(host: SlidesHost): Unsubscribe {
  let known: Language | undefined;
  let stopWatchingTheme: Unsubscribe | undefined;
  const look = async () => {
    const screen = await host.options.app.system.screen();
    stopWatchingTheme ??= screen.on("theme-changed", () => {
      for (const editor of host.editors.values()) sendPublicApiEvent(host, editor, "onThemeChanged", THEME_SOURCE);
    });
    const current = await currentPptxLanguage(host);
    if ((known ?? current) !== current) {
      for (const editor of host.editors.values()) sendPublicApiEvent(host, editor, "onLanguageChanged", current);
    }
    known = current;
  };
  const timer = setInterval(() => host.editors.size > 0 && ended(look()), LANGUAGE_POLL_MS).unref();
  return () => {
    clearInterval(timer);
    stopWatchingTheme?.();
  };
}

async function currentPptxLanguage({ options }: SlidesHost): Promise<Language> {
  return interfaceLanguage(await options.app.system.locale());
}
