import { DECK_THEMES as THEMES } from "../../../shared/slide-styles/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";

export { ACCENTS } from "../../../shared/slide-styles/index.ts";

export const DECK_THEMES = THEMES.map(({ name, ...theme }) => ({ ...theme, label: defineMessages({ name }).name }));
export type DeckTheme = (typeof DECK_THEMES)[number];
