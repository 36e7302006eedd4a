/** Reads equations from the XML, since the model only has their pictures for older programs. */
import {
  equationText,
  findElements,
  findStartTag,
  inRow,
  parseXml,
  sliceSpan,
  type XmlElement,
} from "../../ooxml/index.ts";

/** The paragraphs of all shapes with equations, by the id of the shape. */
export function equationLines(slideXml: string): Map<string, string[]> {
  const found = new Map<string, string[]>();
  if (!findStartTag(slideXml, "a14:m")) return found;
  for (const span of findElements(slideXml, "p:sp")) {
    const xml = sliceSpan(slideXml, span);
    if (!findStartTag(xml, "a14:m")) continue;
    const shape = parseXml(xml).child("p:sp");
    const id = `e_${shape?.at("p:nvSpPr", "p:cNvPr")?.attr("id")}`;
    const lines = (shape?.child("p:txBody")?.all("a:p") ?? []).map((paragraph) => wordsOf(paragraph).trim());
    if (!found.has(id)) found.set(id, lines.filter(Boolean));
  }
  return found;
}

function wordsOf(element: XmlElement): string {
  if (element.name === "a:t") return element.text;
  if (element.name === "a:br") return "\n";
  return element.name === "a14:m" ? equationText(element) : inRow(element.children, wordsOf, "a14:m");
}
