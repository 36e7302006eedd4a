import type { CellStyle, WorkbookFile } from "../../../../shared/workbook/index.ts";
import { tinted } from "./colors.ts";

/** Updates formats after the theme was changed. Unaffected formats stay the same objects. */
export function reresolveThemeStyles(
  styles: readonly CellStyle[],
  colors: readonly string[],
  fonts?: WorkbookFile["themeFonts"],
): CellStyle[] {
  const colorOf = (slot: number | undefined, tint = 0) => {
    const color = slot === undefined ? undefined : colors[slot];
    return color && tinted(color, tint);
  };
  return styles.map((style) => {
    const { fontColorTheme, fontColorTint, fillColorTheme, fillColorTint, fontScheme } = style;
    const fontColor = colorOf(fontColorTheme, fontColorTint) ?? style.fontColor;
    const fillColor = colorOf(fillColorTheme, fillColorTint) ?? style.fillColor;
    const fontFamily = (fonts && fontScheme && fonts[fontScheme]) || style.fontFamily;
    const isSame = fontColor === style.fontColor && fillColor === style.fillColor && fontFamily === style.fontFamily;
    return isSame
      ? style
      : {
          ...style,
          ...(fontColor && { fontColor }),
          ...(fillColor && { fillColor }),
          ...(fontFamily && { fontFamily }),
        };
  });
}
