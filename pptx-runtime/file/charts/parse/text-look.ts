/** Reads the looks of a chart's texts, in the same way for titles, labels, legends and tables. */
import { fontsOf, slideTextColor } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, HUNDREDTHS_PER_POINT } from "../../../../shared/index.ts";
import type { ChartModel, ChartTextLook } from "../../model/index.ts";
import { scriptHint } from "../../model/portable.ts";
import { above, type MaybeElement, type MaybeTheme, solidColor } from "./settings.ts";

/**
 * The looks of a text: those of its first run, then its paragraph's defaults, and then the owner's. Classic and
 * extended charts use the same names, each in their own namespace.
 */
export function textLook(owner: MaybeElement, theme: MaybeTheme): ChartTextLook {
  if (!owner) return {};
  const kin = (name: string) => owner.name.replace(/[^:]*$/, name);
  const written = owner.at(kin("tx"), kin("rich"), "a:p");
  const defaults = owner.at(kin("txPr"), "a:p");
  const layers = [written?.at("a:r", "a:rPr"), written?.at("a:pPr", "a:defRPr"), defaults?.at("a:pPr", "a:defRPr")];
  const stated = <T>(read: (properties: XmlElement) => T | undefined) => {
    for (const properties of layers) {
      const value = properties && read(properties);
      if (value !== undefined) return value;
    }
    return undefined;
  };
  const typeface = (slot: string) => stated((properties) => properties.child(slot)?.attr("typeface") || undefined);
  return compact<ChartTextLook>({
    sizePt: stated(sizePtOf),
    bold: stated((properties) => properties.flag("b")),
    italic: stated((properties) => properties.flag("i")),
    color: stated((properties) => solidColor(properties, theme)),
    font: typeface("a:latin"),
    eaFont: typeface("a:ea"),
    // The language of labels is at the end of the paragraph with their defaults.
    script:
      stated((properties) => scriptHint(properties, properties.child("a:ea"))) ??
      scriptHint(defaults?.child("a:endParaRPr"), undefined),
  });
}

/** The looks that texts take from the theme if the chart names none. */
export function themeTextFields(theme: MaybeTheme): Pick<ChartModel, "themeTextColor" | "themeFonts"> {
  return { themeTextColor: slideTextColor(theme), themeFonts: fontsOf(theme) };
}

function sizePtOf(runProperties: XmlElement): number | undefined {
  const size = above(0, runProperties.int("sz"));
  return size && size / HUNDREDTHS_PER_POINT;
}
