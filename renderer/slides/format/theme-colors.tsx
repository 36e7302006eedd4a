/** The kit's colour pickers, with the colours of the current slide's theme. */
import type { ComponentProps } from "react";
import { ColorButton, ColorPicker, defineMessages, type ThemeColor } from "../../ui-kit/index.ts";
import { api, useSlideQuery } from "../editor/index.ts";
import { DEFAULT_FILL_COLOR } from "./gradient.ts";

const t = defineMessages({
  bg: ["背景 {n}", "Background {n}"],
  tx: ["文字 {n}", "Text {n}"],
  accent: ["个性色 {n}", "Accent {n}"],
});

/**
 * The colours that were last answered. They are shown until the next answer is there, so that a picker doesn't open in
 * other colours than it keeps.
 */
let lastKnown: readonly ThemeColor[] = [];

function labelOf(slot: string): string {
  return (slot.startsWith("bg") ? t.bg : slot.startsWith("tx") ? t.tx : t.accent)({ n: slot.slice(-1) });
}

export async function askThemeColors(slideIndex: number): Promise<readonly ThemeColor[]> {
  const colors = await api.getThemeColors(slideIndex);
  lastKnown = colors.map((color) => ({ ...color, label: labelOf(color.slot) }));
  return lastKnown;
}

export function useThemeColors(): readonly ThemeColor[] {
  return useSlideQuery(askThemeColors) ?? lastKnown;
}

/** The fill of new shapes. The theme's colours must have been asked for before. */
export function newShapeColor(): string {
  return lastKnown.find(({ slot }) => slot === "accent1")?.color ?? DEFAULT_FILL_COLOR;
}

export function ThemeColorPicker(props: Omit<ComponentProps<typeof ColorPicker>, "themeColors">) {
  return <ColorPicker {...props} themeColors={useThemeColors()} />;
}

export function ThemeColorButton(props: Omit<ComponentProps<typeof ColorButton>, "themeColors">) {
  return <ColorButton {...props} themeColors={useThemeColors()} />;
}
