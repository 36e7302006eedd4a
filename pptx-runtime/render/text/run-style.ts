import { compact } from "../../../shared/index.ts";
import type { RunModel } from "../../file/index.ts";
import { CJK_RE, characterScript, isCjkFontFamily } from "../../file/portable.ts";
import { ptToPx } from "../tree/index.ts";
import type { TextRunStyle } from "./metrics.ts";

export const DEFAULT_FONT = "Arial";
export const DEFAULT_SIZE_PT = 18;
export const MIN_AUTOFIT_FONT_SCALE = 0.7;
const DEFAULT_KERN_FROM_PT = 12;

/**
 * The style in which a run is measured. An empty record gives the default style. The size of shrunk text is rounded to
 * whole points.
 */
export function runStyle(run: Partial<RunModel>, scale: number, fontScale: number): TextRunStyle {
  const fontFamily = run.fontFamily || DEFAULT_FONT;
  const statedPt = run.fontSize ?? DEFAULT_SIZE_PT;
  const sizePt = fontScale === 1 ? statedPt : Math.max(Math.round(statedPt * fontScale), 1);
  const kernFromPt = run.kern ?? DEFAULT_KERN_FROM_PT;
  return compact({
    fontFamily,
    latinFont: otherFamily(run.latinFamily ?? run.latinFont, fontFamily),
    eaFont: otherFamily(run.eaFamily ?? run.eaFont, fontFamily),
    substScript: run.fontScriptHint ?? scriptOf(run.text),
    fontSizePx: ptToPx(sizePt, scale),
    bold: run.bold ?? false,
    italic: run.italic ?? false,
    kerning: kernFromPt > 0 && sizePt >= kernFromPt,
  });
}

/** Text without a language gets the same substitute for a missing font as the text beside it that has one. */
function scriptOf(text: string | undefined): TextRunStyle["substScript"] {
  return text && CJK_RE.test(text) ? characterScript(text) : undefined;
}

/** The style of Latin text. A Chinese substitute is only used for a missing Chinese family. */
export function latinStyle(style: TextRunStyle, fontFamily = style.latinFont ?? style.fontFamily): TextRunStyle {
  const { substScript, ...rest } = style;
  return substScript && isCjkFontFamily(fontFamily) ? { ...style, fontFamily } : { ...rest, fontFamily };
}

/** A name that begins with "+" refers to a theme font and is no family. */
function otherFamily(name: string | undefined, fontFamily: string): string | undefined {
  return name && !name.startsWith("+") && name !== fontFamily ? name : undefined;
}
