/** The theme that every new presentation starts from. */
import { DRAWING_NS, XML_DECLARATION, xmlTag } from "../../../../ooxml/index.ts";

const NAME = { name: "Office" };

const rgb = (val: string) => xmlTag("a:srgbClr", { val });

const COLORS = {
  dk1: '<a:sysClr val="windowText" lastClr="000000"/>',
  lt1: '<a:sysClr val="window" lastClr="FFFFFF"/>',
  dk2: rgb("44546A"),
  lt2: rgb("E7E6E6"),
  accent1: rgb("C43E1C"),
  accent2: rgb("ED7D31"),
  accent3: rgb("A5A5A5"),
  accent4: rgb("FFC000"),
  accent5: rgb("4472C4"),
  accent6: rgb("70AD47"),
  hlink: rgb("0563C1"),
  folHlink: rgb("954F72"),
};

const LINE_WIDTHS = [6350, 12700, 19050];
const STYLE_FILL = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';

function fontXml(name: string, latin: string): string {
  return xmlTag(name, {}, `<a:latin typeface="${latin}"/><a:ea typeface="Microsoft YaHei"/><a:cs typeface=""/>`);
}

export function blankThemeXml(): string {
  const colors = Object.entries(COLORS).map(([slot, color]) => xmlTag(`a:${slot}`, {}, color));
  const fonts = fontXml("a:majorFont", "Calibri Light") + fontXml("a:minorFont", "Calibri");
  const formats =
    xmlTag("a:fillStyleLst", {}, STYLE_FILL.repeat(3)) +
    xmlTag("a:lnStyleLst", {}, LINE_WIDTHS.map((w) => xmlTag("a:ln", { w }, STYLE_FILL)).join("")) +
    xmlTag("a:effectStyleLst", {}, "<a:effectStyle><a:effectLst/></a:effectStyle>".repeat(3)) +
    xmlTag("a:bgFillStyleLst", {}, STYLE_FILL.repeat(3));
  const schemes =
    xmlTag("a:clrScheme", NAME, colors.join("")) +
    xmlTag("a:fontScheme", NAME, fonts) +
    xmlTag("a:fmtScheme", NAME, formats);
  return (
    XML_DECLARATION + xmlTag("a:theme", { "xmlns:a": DRAWING_NS, ...NAME }, xmlTag("a:themeElements", {}, schemes))
  );
}
