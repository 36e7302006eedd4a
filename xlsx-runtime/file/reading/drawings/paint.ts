/** Reads colours and texts of drawings, which have the same format in all office files. */
import { resolveColorNode, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { XmlElement } from "../../../../ooxml/portable.ts";

/** The shared readers expect the usual prefix of these elements. */
export function withDrawingPrefix(element: XmlElement): XmlElement {
  const { name, children, text, start, end } = element;
  return new XmlElement(
    name.includes(":") ? name : `a:${name}`,
    element.attrs().flat(),
    children.map(withDrawingPrefix),
    text,
    start,
    end,
  );
}

/** The colour that an element such as `solidFill` or `fontRef` holds, without its transparency. */
export function colorIn(
  holder: XmlElement | undefined,
  theme: ThemeModel | undefined,
  placeholder?: string,
): string | undefined {
  return holder && resolveColorNode(withDrawingPrefix(holder), theme, placeholder)?.slice(0, 7);
}

/** The fill of shape or line properties as one colour; "none" where they say that there is none. */
export function flatFill(properties: XmlElement | undefined, theme: ThemeModel | undefined): string | undefined {
  if (properties?.child("noFill")) return "none";
  return colorIn(
    properties?.child("solidFill") ?? properties?.at("gradFill", "gsLst", "gs") ?? properties?.at("pattFill", "fgClr"),
    theme,
  );
}

export function fillColorOf(properties: XmlElement | undefined, theme: ThemeModel | undefined): string | undefined {
  return properties?.child("noFill") ? undefined : flatFill(properties, theme);
}

export function runsOf(paragraph: XmlElement): { text: string; properties?: XmlElement }[] {
  return paragraph.children
    .filter(({ name }) => name === "r" || name === "fld" || name === "br")
    .map((run) => ({ text: run.name === "br" ? "\n" : (run.child("t")?.text ?? ""), properties: run.child("rPr") }));
}

export function bodyText(body: XmlElement | undefined): string {
  return (body?.all("p") ?? [])
    .map((paragraph) =>
      runsOf(paragraph)
        .map(({ text }) => text)
        .join(""),
    )
    .join("\n");
}

export function pointSize(properties: XmlElement | undefined): number | undefined {
  const hundredths = properties?.int("sz");
  return hundredths && hundredths / 100;
}
