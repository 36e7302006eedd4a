/** Looks for new presentations: a theme, and pages that go with it. */
import { COMPOSITIONS, type Composition } from "./compositions.ts";
import { DECK_THEMES, type DeckTheme } from "./themes.ts";

export type { Decoration, Frame, PageDesign, TextPlace } from "./compositions.ts";
export { ACCENTS, DECK_THEMES, type DeckTheme } from "./themes.ts";

/** It has the id and the name of its theme. */
export interface SlideStyle extends DeckTheme, Composition {}

const COMPOSITION_OF: Readonly<Record<string, keyof typeof COMPOSITIONS>> = {
  clear: "orbit",
  graphite: "split",
  jade: "slope",
  vermilion: "frame",
  coast: "split",
  iris: "orbit",
  linen: "frame",
  rose: "stripes",
  amber: "stripes",
  ink: "slope",
};

export const SLIDE_STYLES: readonly SlideStyle[] = DECK_THEMES.map((theme) => ({
  ...theme,
  ...COMPOSITIONS[COMPOSITION_OF[theme.id] ?? "frame"],
}));

/** One that was chosen may be gone in a later version. */
export function slideStyle(id: string | undefined): SlideStyle | undefined {
  return SLIDE_STYLES.find((style) => style.id === id);
}
