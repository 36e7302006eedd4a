/** A run names up to four typefaces; its text decides which one draws it. */
import type { XmlElement } from "../../../../ooxml/index.ts";
import type { LevelStyle } from "../records/inheritance.ts";
import type { RunModel } from "../records/text.ts";
import type { ThemeModel } from "../records/theme.ts";
import { resolveFontRef } from "../theme/theme.ts";
import { CJK_RE, CS_RE, charsetScript, languageScript, SYMBOL_TEXT_RE } from "./scripts.ts";

const LATIN = { element: "a:latin", field: "latinFont" } as const;
const EAST_ASIAN = { element: "a:ea", field: "eaFont" } as const;
const COMPLEX = { element: "a:cs", field: "csFont" } as const;

export const TYPEFACE_FIELDS = [LATIN, EAST_ASIAN, COMPLEX] as const;

function slotsFor(text: string): (typeof TYPEFACE_FIELDS)[number][] {
  if (CS_RE.test(text)) return [COMPLEX, LATIN, EAST_ASIAN];
  return CJK_RE.test(text) ? [EAST_ASIAN, LATIN] : [LATIN, EAST_ASIAN];
}

export function pickFont(
  text: string,
  rPr: XmlElement | undefined,
  theme: ThemeModel | undefined,
  inherited: LevelStyle | undefined,
): Pick<RunModel, "fontFamily" | "fontScriptHint"> {
  const symbolFont = resolveFontRef(rPr?.child("a:sym")?.attr("typeface"), theme);
  if (symbolFont && SYMBOL_TEXT_RE.test(text)) return { fontFamily: symbolFont };
  for (const { element, field } of slotsFor(text)) {
    const font = rPr?.child(element);
    const fontFamily = resolveFontRef(font?.attr("typeface"), theme) ?? inherited?.[field];
    if (fontFamily) return { fontFamily, fontScriptHint: CJK_RE.test(text) ? scriptHint(rPr, font) : undefined };
  }
  return { fontFamily: theme?.minorFont };
}

function scriptHint(rPr: XmlElement | undefined, font: XmlElement | undefined): RunModel["fontScriptHint"] {
  const charset = font?.attr("typeface") === undefined ? undefined : font.int("charset");
  return languageScript(rPr?.attr("altLang")) ?? languageScript(rPr?.attr("lang")) ?? charsetScript(charset);
}
