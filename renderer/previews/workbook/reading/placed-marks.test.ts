import { expect, test } from "vitest";
import { mainXml, type SmallPart, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import type { PreviewRow } from "../protocol.ts";
import { previewedGrid } from "../testing/previewed.ts";

const PIXEL = Buffer.from("R0lGODlhAQABAAAAACwAAAAAAQABAAA=", "base64");
const picture: SmallPart = { kind: "image", path: "xl/media/a.gif", content: PIXEL };

/** The first two values aren't pictures, so the test fails if indexes are mixed up. */
const VALUE_PARTS: SmallPart[] = [
  {
    kind: "sheetMetadata",
    path: "xl/metadata.xml",
    content: mainXml(
      "metadata",
      `<futureMetadata name="XLRICHVALUE">${[0, 1, 2].map((at) => `<bk><extLst><ext><rvb i="${at}"/></ext></extLst></bk>`).join("")}</futureMetadata>
      <valueMetadata><bk><rc t="1" v="0"/></bk><bk><rc t="1" v="2"/></bk></valueMetadata>`,
    ),
  },
  {
    kind: "rdRichValue",
    path: "xl/richData/values.xml",
    content: mainXml("rvData", '<rv s="0"><v>7</v></rv><rv s="0"><v>7</v></rv><rv s="1"><v>5</v><v>0</v></rv>'),
  },
  {
    kind: "rdRichValueStructure",
    path: "xl/richData/structures.xml",
    content: mainXml(
      "rvStructures",
      '<s t="_error"><k n="errorType"/></s><s t="_localImage"><k n="CalcOrigin"/><k n="_rvRel:LocalImageIdentifier"/></s>',
    ),
  },
  {
    kind: "richValueRel",
    path: "xl/richData/links.xml",
    content: mainXml("richValueRels", '<rel r:id="rId1"/>'),
    parts: [picture],
  },
];

const NAMED_PICTURES: SmallPart[] = [
  {
    kind: "cellImage",
    path: "xl/cellimages.xml",
    content: mainXml(
      "cellImages",
      '<cellImage><pic><nvPicPr><cNvPr name="ID_7"/></nvPicPr><blipFill><blip r:embed="rId1"/></blipFill></pic></cellImage>',
    ),
    parts: [picture],
  },
];

test.each<[what: string, cells: string, parts: SmallPart[]]>([
  ["its value", '<c r="A1" t="e" vm="1"><v>#VALUE!</v></c><c r="C1" t="e" vm="2"><v>#VALUE!</v></c>', VALUE_PARTS],
  [
    "named by its formula",
    '<c r="A1" t="str"><v>#VALUE!</v></c><c r="C1" t="str"><f>_xlfn.DISPIMG("ID_7",1)</f><v>=DISPIMG("ID_7",1)</v></c>',
    NAMED_PICTURES,
  ],
])("a cell shows the picture that is %s, and no text over it", async (_, cells, parts) => {
  const { sheets, looks } = await previewedGrid(smallWorkbook([{ rows: `<row r="1">${cells}</row>` }], { parts }));
  const [row]: PreviewRow[] = JSON.parse(sheets[0]?.blocks[0] ?? "[]");
  expect(row?.map(({ c, t, s }) => [c, t, looks[s ?? -1]?.backgroundImage])).toEqual([
    [0, "#VALUE!", undefined],
    [2, undefined, `url("data:image/gif;base64,${PIXEL.toString("base64")}")`],
  ]);
});
