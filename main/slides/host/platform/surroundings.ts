/** Tells pages about the system: its language, its theme and the fonts that a page can't find by itself. */
import type { Unsubscribe } from "@quorvel/desktop";
import { type Language, language, type Theme } from "../../../../pptx-runtime/contract/index.ts";
import { ended } from "../../../../shared/index.ts";
import { sendPublicApiEvent } from "../messages/outgoing.ts";
import type { SlidesHost } from "../state/host.ts";
import type { PlatformMethods } from "./methods.ts";

/** How often the language is checked, since the desktop doesn't report changes. */
const LANGUAGE_POLL_MS = 2000;

export const surroundingsMethods = {
  getLanguage: ({ host }) => currentPptxLanguage(host),
  getTheme: ({ host }) => host.theme,
  privateFontFaces: ({ host }) => host.renderResources.listPrivateFontFaces(),
  installedFontFamilies: ({ host }) => host.renderResources.installedFontFamilies(),
  privateFontData: ({ host }, id) => host.renderResources.getPrivateFontData(id) ?? null,
} satisfies PlatformMethods;

/** Sets the theme that was chosen in the conversation page. Without that page, editors follow the system. */
export function setTheme(host: SlidesHost, theme: Theme): void {
  host.theme = theme;
  for (const editor of host.editors.values()) sendPublicApiEvent(host, editor, "onThemeChanged", theme);
}

function interfaceLanguage(locale: string): Language {
  return language.safeParse(locale.toLowerCase().split(/[-_]/)[0]).data ?? "en";
}

/**
 * Watches the system's settings. This needs a page of its own in the browser, so it only begins when an editor's page
 * has loaded.
 */
export function watchSurroundings(host: SlidesHost): Unsubscribe {
  let known: Language | undefined;
  let stopWatchingTheme: Unsubscribe | undefined;
  const look = async () => {
    const screen = await host.options.app.system.screen();
    stopWatchingTheme ??= screen.on("theme-changed", () => setTheme(host, host.theme));
    const current = await currentPptxLanguage(host);
    if ((known ?? current) !== current) {
      for (const editor of host.editors.values()) sendPublicApiEvent(host, editor, "onLanguageChanged", current);
    }
    known = current;
  };
  const isShown = () => [...host.editors.values()].some(({ page }) => !page.isLoading);
  const timer = setInterval(() => isShown() && ended(look()), LANGUAGE_POLL_MS).unref();
  return () => {
    clearInterval(timer);
    stopWatchingTheme?.();
  };
}

async function currentPptxLanguage({ options }: SlidesHost): Promise<Language> {
  return interfaceLanguage(await options.app.system.locale());
}
