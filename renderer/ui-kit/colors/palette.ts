import { themeTints } from "../../../shared/index.ts";
import { defineMessages } from "../messages.ts";
import { lightnessOf, withBrightness } from "./color-space.ts";

export const t = defineMessages({
  colors: ["颜色", "Colours"],
  theme: ["主题颜色", "Theme colours"],
  standard: ["标准色", "Standard colours"],
  recent: ["最近使用的颜色", "Recent colours"],
  none: ["无颜色", "No colour"],
  custom: ["其他颜色…", "More colours…"],
  hue: ["色相", "Hue"],
  hex: ["十六进制", "Hex"],
  lighter: ["{name}，淡色 {percent}%", "{name}, lighter {percent}%"],
  darker: ["{name}，深色 {percent}%", "{name}, darker {percent}%"],
  darkRed: ["深红", "Dark red"],
  red: ["红色", "Red"],
  orange: ["橙色", "Orange"],
  yellow: ["黄色", "Yellow"],
  lightGreen: ["浅绿", "Light green"],
  green: ["绿色", "Green"],
  lightBlue: ["浅蓝", "Light blue"],
  blue: ["蓝色", "Blue"],
  darkBlue: ["深蓝", "Dark blue"],
  purple: ["紫色", "Purple"],
});

export interface ThemeColor {
  /** The document's name for it, such as "accent1". */
  readonly slot?: string;
  /** "#RRGGBB" */
  readonly color: string;
  readonly label?: string;
}

export interface ColorChoice {
  /** "#RRGGBB", with any brightness applied. */
  readonly color: string;
  /** The slot of a theme colour, and its brightness from −1 (darker) to 1 (lighter). */
  readonly theme?: { readonly slot: string; readonly brightness: number };
}

interface Swatch {
  readonly label: string;
  readonly choice: ColorChoice;
}

export const DEFAULT_THEME_COLORS: readonly ThemeColor[] =
  "#FFFFFF #000000 #E7E6E6 #44546A #4472C4 #ED7D31 #A5A5A5 #FFC000 #5B9BD5 #70AD47"
    .split(" ")
    .map((color) => ({ color }));

const STANDARD_COLORS = [
  ["#C00000", t.darkRed],
  ["#FF0000", t.red],
  ["#FFC000", t.orange],
  ["#FFFF00", t.yellow],
  ["#92D050", t.lightGreen],
  ["#00B050", t.green],
  ["#00B0F0", t.lightBlue],
  ["#0070C0", t.blue],
  ["#002060", t.darkBlue],
  ["#7030A0", t.purple],
] as const;

export function standardSwatches(): Swatch[] {
  return STANDARD_COLORS.map(([color, label]) => ({ label: label(), choice: { color } }));
}

/** Row by row: the colours themselves, then five variants of each. */
export function themeSwatches(colors: readonly ThemeColor[]): Swatch[] {
  return [0, 1, 2, 3, 4, 5].flatMap((row) =>
    colors.map(({ slot, color, label: name = color }) => {
      const percent = themeTints(lightnessOf(color))[row] ?? 0;
      const brightness = percent / 100;
      return {
        label: percent === 0 ? name : (percent > 0 ? t.lighter : t.darker)({ name, percent: Math.abs(percent) }),
        choice: { color: withBrightness(color, brightness), ...(slot && { theme: { slot, brightness } }) },
      };
    }),
  );
}
