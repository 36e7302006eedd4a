import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, isOneOf } from "../../../../shared/index.ts";
import type { RichRun } from "../../../../shared/workbook/index.ts";
import { finite, positive, unescaped, valOf } from "../attributes.ts";
import { colorOf, type Palette } from "../formats/colors.ts";
import { fontFlagsOf } from "../formats/styles.ts";

export interface CellText {
  readonly value: string;
  readonly rich?: RichRun[];
}

/** XML converts all line endings to line feeds. Intended carriage returns are escaped. */
export function plainText(text: string): string {
  return unescaped(text.includes("\r") ? text.replace(/\r\n?/g, "\n") : text);
}

/** The content of a shared text, an inline text or a note. Phonetic hints are left out. */
export function textOf(holder: XmlElement | undefined, palette: Palette): CellText {
  const runs = holder?.children.filter(({ name }) => name === "t" || name === "r") ?? [];
  const rich = runs.map((run): RichRun => {
    const font = run.child("rPr");
    const vertAlign = valOf(font, "vertAlign");
    return compact({
      text: plainText((run.name === "t" ? run : run.child("t"))?.text ?? ""),
      ...fontFlagsOf(font),
      color: colorOf(font?.child("color"), palette),
      size: positive(finite(valOf(font, "sz"))),
      family: valOf(font, "rFont"),
      vertAlign: isOneOf(vertAlign, ["subscript", "superscript"] as const) ? vertAlign : undefined,
    });
  });
  const value = rich.map(({ text }) => text).join("");
  return runs.some((run) => run.child("rPr")) ? { value, rich } : { value };
}
