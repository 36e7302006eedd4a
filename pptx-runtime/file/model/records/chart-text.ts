/**
 * The looks of a chart's texts. Texts that every chart has keep them in fields of their record: the legend's size is
 * the chart's `legendPt`. Only this module knows the names of these fields.
 */
import type { FontScriptHint } from "../../../../ooxml/drawing/portable.ts";
import { compact, unlessEmpty } from "../../../../shared/index.ts";

/** The looks of a text. Absent fields are those of the chart's own text. */
export interface ChartTextLook {
  sizePt?: number;
  bold?: boolean;
  italic?: boolean;
  color?: string;
  /** The font of Latin letters, as written: "+mn-lt" is a font of the theme. */
  font?: string;
  /** The font of East Asian letters. */
  eaFont?: string;
  /** The script of East Asian letters, if the text's language tells it. */
  script?: FontScriptHint;
}

type LookNames = Readonly<Record<keyof ChartTextLook, string>>;

/** The fields that hold a look in the record to which the text belongs. */
export type LookFields<Names extends LookNames> = {
  [Property in keyof ChartTextLook as Names[Property]]?: ChartTextLook[Property];
};

export const CHART_TEXTS = {
  /** The default of all texts. */
  default: {
    sizePt: "defaultTextPt",
    bold: "defaultTextBold",
    italic: "defaultTextItalic",
    color: "defaultTextColor",
    font: "defaultTextFont",
    eaFont: "defaultTextEaFont",
    script: "defaultTextScript",
  },
  title: {
    sizePt: "titlePt",
    bold: "titleBold",
    italic: "titleItalic",
    color: "titleColor",
    font: "titleFont",
    eaFont: "titleEaFont",
    script: "titleScript",
  },
  legend: {
    sizePt: "legendPt",
    bold: "legendBold",
    italic: "legendItalic",
    color: "legendColor",
    font: "legendFont",
    eaFont: "legendEaFont",
    script: "legendScript",
  },
  /** The common looks of all series' labels. */
  dataLabels: {
    sizePt: "dataLabelPt",
    bold: "dataLabelBold",
    italic: "dataLabelItalic",
    color: "dataLabelColor",
    font: "dataLabelFont",
    eaFont: "dataLabelEaFont",
    script: "dataLabelScript",
  },
} as const satisfies Record<string, LookNames>;

export const AXIS_TEXTS = {
  labels: {
    sizePt: "labelSizePt",
    bold: "labelBold",
    italic: "labelItalic",
    color: "labelColor",
    font: "labelFont",
    eaFont: "labelEaFont",
    script: "labelScript",
  },
  title: {
    sizePt: "titleSizePt",
    bold: "titleBold",
    italic: "titleItalic",
    color: "titleColor",
    font: "titleFont",
    eaFont: "titleEaFont",
    script: "titleScript",
  },
} as const satisfies Record<string, LookNames>;

/** The look of the chart's own text. */
export interface DefaultTextFields extends LookFields<(typeof CHART_TEXTS)["default"]> {
  /**
   * The theme's fonts as written, since `defaultTextFont` and `defaultTextEaFont` only have the names of font families.
   */
  defaultTextThemeFonts?: Pick<ChartTextLook, "font" | "eaFont">;
}

export const LOOK_PROPERTIES = Object.keys(CHART_TEXTS.default) as readonly (keyof ChartTextLook)[];

/** Converts a look to the fields of the record with the text. Missing properties are undefined there. */
export function lookFields<Names extends LookNames>(names: Names, look: ChartTextLook): LookFields<Names> {
  const fields = LOOK_PROPERTIES.map((property) => [names[property], look[property]]);
  return Object.fromEntries(fields) as LookFields<Names>;
}

/** Reads a look from the fields of a record. */
export function lookIn<Names extends LookNames>(names: Names, record: LookFields<Names> | undefined): ChartTextLook {
  const fields: Readonly<Record<string, unknown>> = record ?? {};
  return compact(Object.fromEntries(LOOK_PROPERTIES.map((property) => [property, fields[names[property]]])));
}

export function defaultLookFields({ font, eaFont, ...look }: ChartTextLook): DefaultTextFields {
  const isOfTheme = (name: string | undefined) => name?.startsWith("+") === true;
  const fonts = (ofTheme: boolean) => ({
    font: isOfTheme(font) === ofTheme ? font : undefined,
    eaFont: isOfTheme(eaFont) === ofTheme ? eaFont : undefined,
  });
  return {
    ...lookFields(CHART_TEXTS.default, { ...look, ...fonts(false) }),
    defaultTextThemeFonts: unlessEmpty(fonts(true)),
  };
}

export function defaultLookIn(chart: DefaultTextFields): ChartTextLook {
  return { ...chart.defaultTextThemeFonts, ...lookIn(CHART_TEXTS.default, chart) };
}

/**
 * The fonts as written. If there is only a Latin font, it is used for all letters, and a Latin font of the theme is
 * replaced by its East Asian counterpart.
 */
export function fontNames({ font = "+mn-lt", eaFont }: ChartTextLook): { latin: string; eastAsian: string } {
  return { latin: font, eastAsian: eaFont ?? font.replace(/^(\+m[jn])-lt$/, "$1-ea") };
}
