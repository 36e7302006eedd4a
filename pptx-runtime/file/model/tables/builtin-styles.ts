/** Computes the formats of the built-in table styles from the theme's colours. */
import {
  DEFAULT_ACCENT,
  mixColors,
  mixLight,
  resolveSchemeColor,
  type ThemeModel,
} from "../../../../ooxml/drawing/portable.ts";
import { EMU_PER_PT } from "../../../../shared/index.ts";
import { solid } from "../drawing/fill.ts";
import { line } from "../drawing/stroke.ts";
import type { BuiltinStyleEntry, TableStyleFamily } from "./builtin-style-ids.ts";
import type { TablePartStyle, TableStyleModel } from "./table-style.ts";

interface Palette {
  readonly light: string;
  readonly dark: string;
  /** The style's accent. If it has none, this is `dark`. */
  readonly main: string;
  readonly hasAccent: boolean;
  /** The accent that is combined with the style's own, or `dark`. */
  readonly partner: string;
}

const PARTNERS: Readonly<Record<string, string>> = { accent1: "accent2", accent3: "accent4", accent5: "accent6" };

/** Mixes a colour with white in linear light, as for a deck's own styles. `share` is the part of the colour. */
const tint = (color: string, share: number) => mixLight(color, share, "#FFFFFF");
const shade = (color: string, share: number) => mixLight(color, share, "#000000");

const filled = (fill: string, textColor: string): TablePartStyle => ({ fill: solid(fill), textColor });
const heading = (fill: string, textColor: string): TablePartStyle => ({ ...filled(fill, textColor), bold: true });
/** The rows and columns that a table emphasises, if a style only makes their text bold. */
const emphasis = { lastRow: { bold: true }, firstCol: { bold: true }, lastCol: { bold: true } } as const;
const bands = (color: string) => ({ band1H: { fill: solid(color) }, band1V: { fill: solid(color) } });
const frame = (color: string) => ({ outer: { l: line(color), r: line(color), t: line(color), b: line(color) } });
const grid = (color: string) => ({ ...frame(color), insideH: line(color), insideV: line(color) });
const topAndBottom = (color: string) => ({ outer: { t: line(color), b: line(color) } });
const rowRules = (color: string, width?: number) => ({
  firstRowBottom: line(color, width),
  lastRowTop: line(color, width),
});

const LOOKS: Readonly<Record<TableStyleFamily, (palette: Palette) => TableStyleModel>> = {
  themed1: ({ light, dark, main, hasAccent }) => ({
    wholeTbl: { textColor: dark },
    ...(hasAccent && {
      ...emphasis,
      firstRow: heading(main, light),
      ...bands(mixColors(main, 0.4, light)),
      ...grid(main),
      firstRowBottom: line(light),
    }),
  }),
  themed2: ({ light, dark, main, hasAccent }) =>
    hasAccent
      ? {
          wholeTbl: filled(main, light),
          ...emphasis,
          firstRow: { bold: true },
          ...bands(mixColors(light, 0.2, main)),
          ...frame(tint(main, 0.5)),
          ...rowRules(light),
        }
      : { wholeTbl: { textColor: dark }, ...grid(dark) },
  light1: ({ light, dark, main }) => ({
    wholeTbl: { textColor: dark },
    ...emphasis,
    firstRow: { bold: true, textColor: dark },
    ...bands(mixColors(main, 0.2, light)),
    ...topAndBottom(main),
    ...rowRules(main),
  }),
  light2: ({ light, dark, main }) => ({
    wholeTbl: { textColor: dark },
    ...emphasis,
    firstRow: heading(main, light),
    ...frame(main),
    partEdges: { band1H: { t: line(main), b: line(main) }, band1V: { l: line(main), r: line(main) } },
    lastRowTop: { ...line(main, 4 * EMU_PER_PT), compound: "dbl" },
  }),
  light3: ({ light, dark, main }) => ({
    wholeTbl: { textColor: dark },
    ...emphasis,
    firstRow: { bold: true, textColor: main },
    ...bands(mixColors(main, 0.2, light)),
    ...grid(main),
    ...rowRules(main),
  }),
  medium1: ({ light, dark, main }) => ({
    wholeTbl: filled(light, dark),
    ...emphasis,
    firstRow: heading(main, light),
    lastRow: { fill: solid(light), bold: true },
    ...bands(tint(main, 0.2)),
    ...frame(main),
    insideH: line(main),
    lastRowTop: line(main),
  }),
  medium2: ({ light, dark, main }) => ({
    wholeTbl: filled(tint(main, 0.2), dark),
    firstRow: heading(main, light),
    lastRow: heading(main, light),
    firstCol: heading(main, light),
    lastCol: heading(main, light),
    ...bands(tint(main, 0.4)),
    ...grid(light),
    ...rowRules(light, 3 * EMU_PER_PT),
  }),
  medium3: ({ light, dark, main }) => ({
    wholeTbl: filled(light, dark),
    firstRow: heading(main, light),
    lastRow: { fill: solid(light), bold: true },
    firstCol: heading(main, light),
    lastCol: heading(main, light),
    swCell: { textColor: dark },
    seCell: { textColor: dark },
    ...bands(tint(dark, 0.2)),
    ...topAndBottom(dark),
    ...rowRules(dark),
  }),
  medium4: ({ dark, main }) => ({
    wholeTbl: filled(tint(main, 0.2), dark),
    ...emphasis,
    firstRow: heading(tint(main, 0.2), main),
    lastRow: { fill: solid(tint(dark, 0.2)), bold: true },
    ...bands(tint(main, 0.4)),
    ...grid(main),
    lastRowTop: line(dark),
  }),
  dark1: ({ light, dark, main, hasAccent }) => {
    const tone = hasAccent ? shade : tint;
    const text = hasAccent ? light : dark;
    return {
      wholeTbl: filled(tone(main, 0.2), text),
      firstRow: heading(dark, light),
      lastRow: heading(tone(main, 0.2), text),
      firstCol: { fill: solid(tone(main, 0.6)) },
      lastCol: { fill: solid(tone(main, 0.6)) },
      ...bands(tone(main, 0.4)),
      ...rowRules(light),
    };
  },
  dark2: ({ light, dark, main, partner }) => ({
    wholeTbl: filled(tint(main, 0.2), dark),
    firstRow: heading(partner, light),
    lastRow: { fill: solid(tint(main, 0.2)), bold: true },
    ...bands(tint(main, 0.4)),
    lastRowTop: line(dark),
  }),
};

/** Tells whether a style has no background, and so uses the slide's text colour. */
function liesOnSlide({ family, accent }: BuiltinStyleEntry): boolean {
  return family.startsWith("light") || (family.startsWith("themed") && !accent);
}

export function builtinStyle(entry: BuiltinStyleEntry, theme: ThemeModel | undefined): TableStyleModel {
  const { family, accent } = entry;
  const [lightName, darkName] = liesOnSlide(entry) ? ["bg1", "tx1"] : ["lt1", "dk1"];
  const dark = resolveSchemeColor(darkName, theme) ?? "#000000";
  return LOOKS[family]({
    light: resolveSchemeColor(lightName, theme) ?? "#FFFFFF",
    dark,
    main: accent ? (resolveSchemeColor(accent, theme) ?? DEFAULT_ACCENT) : dark,
    hasAccent: accent !== undefined,
    partner: (accent && resolveSchemeColor(PARTNERS[accent] ?? accent, theme)) ?? dark,
  });
}
