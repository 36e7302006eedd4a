import { mainXml, type SmallSheet } from "./small-workbook.ts";

const link = `<externalBook>
  <sheetNames><sheetName val="数据"/><sheetName val="My Data"/><sheetName val="Lost"/></sheetNames>
  <sheetDataSet>
    <sheetData sheetId="0">
      <row r="1"><cell r="A1"><v>120</v></cell><cell r="B1"><v>7</v></cell></row>
      <row r="2"><cell r="A2"><v>3</v></cell><cell r="B2"><v>55</v></cell></row>
      <row r="3"><cell r="A3"><v>10</v></cell><cell r="B3"><v>66</v></cell></row>
    </sheetData>
    <sheetData sheetId="1"><row r="1"><cell r="A1" t="str"><v>ten</v></cell></row></sheetData>
    <sheetData sheetId="2" refreshError="1"/>
  </sheetDataSet>
</externalBook>`;

/** Properties for the only sheet of a workbook. They add a link to another workbook, which formulas can read. */
export const linkedWorkbook: Omit<SmallSheet, "name" | "rows"> = {
  after: '<externalReferences><externalReference r:id="rId2"/></externalReferences>',
  parts: [{ kind: "externalLink", path: "xl/externalLinks/externalLink1.xml", content: mainXml("externalLink", link) }],
};
