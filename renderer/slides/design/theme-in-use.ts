/** Finds the theme in use, which the gallery marks. It is recognised by its accent colours. */
import { api, editor } from "../editor/index.ts";
import { ACCENTS, DECK_THEMES } from "./themes.ts";

export const DESIGN_TAB_ID = "design";

/** Keeps the gallery's mark up to date, for the life of the page. */
export function followThemeInUse(): void {
  editor.subscribe((state, previous) => {
    if (state.ribbonTab !== DESIGN_TAB_ID && !state.master) return;
    const keys = ["ribbonTab", "documentKey", "revision", "current"] as const;
    // The request fails if the slide has just been deleted. Its successor is asked about next.
    if (keys.some((key) => state[key] !== previous[key])) markThemeOf(state.current).catch(() => {});
  });
}

async function markThemeOf(slideIndex: number): Promise<void> {
  const own = new Map((await api.getThemeColors(slideIndex)).map(({ slot, color }) => [slot, color.toUpperCase()]));
  const theme = DECK_THEMES.find(({ colors }) => ACCENTS.every((slot) => colors[slot] === own.get(slot)));
  editor.setState({ themeId: theme?.id });
}
