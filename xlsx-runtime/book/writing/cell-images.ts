/** Pictures that are the values of cells. The cells reach them through metadata, values and links of their own. */
import { RELATIONSHIP_NS, SPREADSHEET_NS, XML_DECLARATION, xmlTag } from "../../../ooxml/portable.ts";
import { addressOf } from "../model/addresses.ts";
import type { Workbook } from "../model/workbook.ts";
import { listTag, words } from "./markup.ts";
import type { Media } from "./media.ts";
import { officeType, type PackageParts } from "./package-parts.ts";

const SCHEMAS = "http://schemas.microsoft.com/office";
const RICH_DATA = `${SCHEMAS}/spreadsheetml/2017/richdata`;
const EXTENSION = "{3e2802c4-a4d2-4d8b-9148-e3be6c30e623}";
const ABILITIES = words(
  "copy pasteAll pasteValues merge splitFirst rowColShift clearFormats clearComments assign coerce",
);
/** The origin of a picture that was inserted by hand, rather than by a formula. */
const BY_HAND = 5;

function richValueMetadataXml(count: number): string {
  const abilities = Object.fromEntries(ABILITIES.map((name) => [name, 1]));
  const type = xmlTag("metadataType", { name: "XLRICHVALUE", minSupportedVersion: 120_000, ...abilities });
  const each = (blockOf: (at: number) => string) => Array.from({ length: count }, (_, at) => `<bk>${blockOf(at)}</bk>`);
  const values = each((i) => `<extLst>${xmlTag("ext", { uri: EXTENSION }, xmlTag("xlrd:rvb", { i }))}</extLst>`);
  const cells = each((v) => xmlTag("rc", { t: 1, v }));
  return (
    XML_DECLARATION +
    xmlTag(
      "metadata",
      { xmlns: SPREADSHEET_NS, "xmlns:xlrd": RICH_DATA },
      listTag("metadataTypes", [type]) +
        xmlTag("futureMetadata", { name: "XLRICHVALUE", count }, values.join("")) +
        xmlTag("valueMetadata", { count }, cells.join("")),
    )
  );
}

const microsoftType = (name: string) => `application/vnd.ms-excel.${name}+xml`;

/** The numbers with which cells refer to their pictures, by sheet and address. */
export function addCellImages(
  { sheets }: Workbook,
  bookPath: string,
  parts: PackageParts,
  media: Media,
): ReadonlyMap<string, number>[] {
  const relations = "xl/richData/richValueRel.xml";
  const links: string[] = [];
  const numbers = sheets.map(
    ({ cellImages }) =>
      new Map(cellImages.map((image) => [addressOf(image.row, image.col), links.push(media.link(relations, image))])),
  );
  if (links.length === 0) return numbers;
  const add = (kind: string, path: string, type: string, xml: string) =>
    parts.link(bookPath, kind, parts.add(path, type, xml));
  add(
    "sheetMetadata",
    "xl/metadata.xml",
    officeType("spreadsheetml.sheetMetadata"),
    richValueMetadataXml(links.length),
  );
  const values = links.map((_, at) => `<rv s="0"><v>${at}</v><v>${BY_HAND}</v></rv>`);
  add(
    `${SCHEMAS}/2017/06/relationships/rdRichValue`,
    "xl/richData/rdrichvalue.xml",
    microsoftType("rdrichvalue"),
    XML_DECLARATION + xmlTag("rvData", { xmlns: RICH_DATA, count: links.length }, values.join("")),
  );
  const keys = '<s t="_localImage"><k n="_rvRel:LocalImageIdentifier" t="i"/><k n="CalcOrigin" t="i"/></s>';
  add(
    `${SCHEMAS}/2017/06/relationships/rdRichValueStructure`,
    "xl/richData/rdrichvaluestructure.xml",
    microsoftType("rdrichvaluestructure"),
    XML_DECLARATION + xmlTag("rvStructures", { xmlns: RICH_DATA, count: 1 }, keys),
  );
  const spaces = { xmlns: `${SCHEMAS}/spreadsheetml/2022/richvaluerel`, "xmlns:r": RELATIONSHIP_NS };
  add(
    `${SCHEMAS}/2022/10/relationships/richValueRel`,
    relations,
    microsoftType("richvaluerel"),
    XML_DECLARATION + xmlTag("richValueRels", spaces, links.map((id) => xmlTag("rel", { "r:id": id })).join("")),
  );
  return numbers;
}
