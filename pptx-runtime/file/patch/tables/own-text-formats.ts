/** Removes the colours and weights of a table's texts, which would hide those of its style. */
import { isVivid } from "../../../../ooxml/drawing/portable.ts";
import {
  attrOfFirst,
  findElements,
  getAttr,
  insertChildAfter,
  ownChildXml,
  removeAttr,
  removeChildren,
  replaceElements,
  sliceSpan,
  xmlBoolean,
} from "../../../../ooxml/index.ts";
import { groupBy } from "../../../../shared/index.ts";
import { FILL_TAGS } from "../paint/fill.ts";

const RUN_PROPERTIES = ["a:rPr", "a:endParaRPr"];

/**
 * Lets the table's style decide the colour and the weight of the texts. Emphasised words keep theirs: those in a vivid
 * colour that most others don't have, and bold ones below the header. If the style has no header, the texts of the old
 * header get the colour of the others.
 */
export function withoutOwnTextFormats(xml: string): string {
  const hasHeader = xmlBoolean(attrOfFirst(xml, "a:tblPr", "firstRow")) ?? false;
  const rows = findElements(xml, "a:tr").map((row) => sliceSpan(xml, row));
  const [ofHeader, ofBody] = [usualFill(rows.slice(0, 1)), usualFill(rows.slice(1))];
  return replaceElements(xml, "a:tr", (row, at) => {
    if (at > 0 && !hasHeader) return row;
    const usual = colorIn(at === 0 ? ofHeader : ofBody);
    const plain = (properties: string) => {
      const color = colorIn(fillOf(properties));
      const isBold = !(hasHeader && at === 0) && xmlBoolean(getAttr(properties, "b"));
      const weighted = isBold ? properties : removeAttr(properties, "b");
      if (marksWords(color) && color !== usual) return weighted;
      const bare = removeChildren(weighted, FILL_TAGS);
      return hasHeader || !ofBody ? bare : insertChildAfter(bare, ["a:ln"], ofBody);
    };
    return RUN_PROPERTIES.reduce((text, name) => replaceElements(text, name, plain), row);
  });
}

/** The fill that most runs have. Empty for that of the style. */
function usualFill(rows: readonly string[]): string {
  const runs = rows.flatMap((row) => findElements(row, "a:r").map((run) => sliceSpan(row, run)));
  const byFill = groupBy(runs, (run) => fillOf(ownChildXml(run, ["a:rPr"]) ?? ""));
  return [...byFill].sort(([, a], [, b]) => b.length - a.length)[0]?.[0] ?? "";
}

function fillOf(properties: string): string {
  return ownChildXml(properties, FILL_TAGS) ?? "";
}

/** The hexadecimal digits of a fill's colour, or the name of a theme's. */
function colorIn(fill: string): string {
  return attrOfFirst(fill, "a:srgbClr", "val")?.toUpperCase() ?? attrOfFirst(fill, "a:schemeClr", "val") ?? "";
}

function marksWords(color: string): boolean {
  return color.startsWith("accent") || isVivid(color);
}
