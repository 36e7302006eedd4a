/** Styles for new presentations. Each consists of a theme and matching page designs. */
import { DESIGNS, type StyleDesign } from "./designs.ts";
import { DECK_THEMES, type DeckTheme } from "./themes.ts";

export { SLIDE_CRAFT } from "./craft.ts";
export type {
  ColorSlot,
  ContentLook,
  Decoration,
  Frame,
  OpeningDesign,
  PageDesign,
  TextPlace,
} from "./designs.ts";
export { ACCENTS, DECK_THEMES, type DeckTheme } from "./themes.ts";

/** A style has the id and the name of its theme. */
export interface SlideStyle extends DeckTheme, StyleDesign {}

export const SLIDE_STYLES: readonly SlideStyle[] = DECK_THEMES.flatMap((theme) => {
  const design = DESIGNS[theme.id];
  return design ? [{ ...theme, ...design }] : [];
});

/** Undefined for a style that no longer exists in this version. */
export function slideStyle(id: string | undefined): SlideStyle | undefined {
  return SLIDE_STYLES.find((style) => style.id === id);
}
