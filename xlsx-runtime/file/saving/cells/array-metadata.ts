import { SPREADSHEET_NS, xmlTag } from "../../../../ooxml/index.ts";
import type { Draft } from "../draft/draft.ts";
import { words } from "../draft/markup.ts";
import type { XmlNode } from "../draft/node.ts";
import { officeType } from "../draft/parts.ts";

const TYPE = "XLDAPR";
const ORDER = words("metadataTypes metadataStrings mdxMetadata futureMetadata cellMetadata valueMetadata extLst");
const TYPE_FLAGS = words(
  "copy pasteAll pasteValues merge splitFirst rowColShift clearFormats clearComments assign coerce cellMeta",
);
const TYPE_XML = xmlTag("metadataType", {
  name: TYPE,
  minSupportedVersion: 120_000,
  ...Object.fromEntries(TYPE_FLAGS.map((flag) => [flag, 1])),
});
const PROPERTIES_XML =
  '<bk><extLst><ext uri="{bdbb8cdc-fa1e-496e-a857-3c3f30c029c3}"><xda:dynamicArrayProperties xmlns:xda="http://schemas.microsoft.com/office/spreadsheetml/2017/dynamicarray" fDynamic="1" fCollapsed="0"/></ext></extLst></bk>';

function indexIn(list: XmlNode, matches: (item: XmlNode) => boolean, xml: string): number {
  const known = list.children.findIndex(matches);
  if (known >= 0) return known;
  list.add(xml);
  list.recount();
  return list.children.length - 1;
}

/** The `cm` of a cell whose formula spills. The metadata that the file has keep their numbers. */
export function spillMetadataIndex({ parts, bookPath }: Draft): number {
  let [path] = parts.linked(bookPath, "sheetMetadata");
  if (!path) {
    path = parts.create(
      "xl/metadata.xml",
      officeType("spreadsheetml.sheetMetadata"),
      `<metadata xmlns="${SPREADSHEET_NS}"/>`,
    );
    parts.link(bookPath, "sheetMetadata", path);
  }
  const root = parts.tree(path);
  const isOurs = (node: XmlNode) => node.attr("name") === TYPE;
  const t = indexIn(root.ensure("metadataTypes", ORDER), isOurs, TYPE_XML) + 1;
  const v = indexIn(
    root.all("futureMetadata").find(isOurs) ?? root.add(xmlTag("futureMetadata", { name: TYPE }), ORDER),
    (block) => block.find("dynamicArrayProperties").some((one) => one.int("fDynamic") && !one.int("fCollapsed")),
    PROPERTIES_XML,
  );
  const names = (block: XmlNode) => block.children.every((record) => record.int("t") === t && record.int("v") === v);
  return indexIn(root.ensure("cellMetadata", ORDER), names, `<bk>${xmlTag("rc", { t, v })}</bk>`) + 1;
}
