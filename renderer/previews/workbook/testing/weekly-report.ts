/**
 * A report with all kinds of objects: a logo over frozen rows, a stamp, a chart, sparklines, conditional formats and a
 * note.
 */
import { encode } from "fast-png";
import { mainXml, type SmallPart, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { rowXml } from "./budget.ts";

const WEEKS = ["第一周", "第二周", "第三周", "第四周"];
const SALES = [
  ["华东", 420, 455, 438, 512],
  ["华南", 380, 362, 351, 340],
  ["华北", 295, 310, 342, 371],
  ["西南", 180, 176, 214, 226],
] as const;

/** An orange picture with a white square. */
function logo(): Uint8Array {
  const [width, height] = [160, 48];
  const data = new Uint8Array(width * height * 4);
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [at % width, Math.floor(at / width)];
    const isMark = x > 12 && x < 36 && y > 12 && y < 36;
    data.set(isMark ? [255, 255, 255, 255] : [232, 98, 44, 255], at * 4);
  }
  return encode({ width, height, data, channels: 4 });
}

const corner = (name: string, column: number, row: number) =>
  `<${name}><col>${column}</col><colOff>60000</colOff><row>${row}</row><rowOff>60000</rowOff></${name}>`;
const anchor = (from: [number, number], to: [number, number], object: string) =>
  `<twoCellAnchor>${corner("from", ...from)}${corner("to", ...to)}${object}</twoCellAnchor>`;

const DRAWING = mainXml(
  "wsDr",
  [
    anchor(
      [0, 0],
      [1, 0],
      '<pic><nvPicPr><cNvPr name="公司标志"/></nvPicPr><blipFill><blip r:embed="rId1"/></blipFill><spPr/></pic>',
    ).replace(/(<to>.*<rowOff>)60000/, "$1440000"),
    anchor(
      [6, 3],
      [8, 6],
      `<sp><nvSpPr><cNvPr name="结论"/></nvSpPr><spPr><prstGeom prst="wedgeRoundRectCallout"/>
        <solidFill><srgbClr val="FFF4D6"/></solidFill><ln w="12700"><solidFill><srgbClr val="E0A100"/></solidFill></ln></spPr>
        <txBody><bodyPr anchor="ctr"/><p><pPr algn="ctr"/><r><rPr b="1"/><t>华南连续三周下滑</t></r></p></txBody></sp>`,
    ),
    anchor(
      [0, 8],
      [5, 20],
      '<graphicFrame><nvGraphicFramePr><cNvPr name="销售额"/></nvGraphicFramePr><graphic><graphicData><chart r:id="rId2"/></graphicData></graphic></graphicFrame>',
    ),
  ].join(""),
);

const CHART = `<chartSpace xmlns="http://schemas.openxmlformats.org/drawingml/2006/chart"
  xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"><chart>
  <title><tx><rich><a:p><a:r><a:t>各区销售额</a:t></a:r></a:p></rich></tx></title><plotArea>
  <lineChart><grouping val="standard"/>${SALES.map(
    (
      _,
      index,
    ) => `<ser><idx val="${index}"/><order val="${index}"/><tx><strRef><f>'周报'!$A$${index + 4}</f></strRef></tx>
      <cat><strRef><f>'周报'!$B$3:$E$3</f></strRef></cat><val><numRef><f>'周报'!$B$${index + 4}:$E$${index + 4}</f></numRef></val></ser>`,
  ).join("")}<axId val="10"/><axId val="100"/></lineChart>
  <catAx><axId val="10"/><axPos val="b"/></catAx><valAx><axId val="100"/><axPos val="l"/><majorGridlines/></valAx></plotArea>
  <legend><legendPos val="b"/></legend></chart></chartSpace>`;

const STYLES = mainXml(
  "styleSheet",
  `<fonts><font><sz val="11"/></font><font><b/><sz val="18"/></font><font><b/><color rgb="FFFFFFFF"/></font></fonts>
  <fills><fill/><fill/><fill><patternFill patternType="solid"><fgColor rgb="FF37474F"/></patternFill></fill></fills>
  <borders><border/></borders>
  <cellXfs><xf/><xf fontId="1"><alignment horizontal="center" vertical="center"/></xf>
    <xf fontId="2" fillId="2"><alignment horizontal="center"/></xf>
    <xf fontId="2" fillId="2"><alignment textRotation="255" horizontal="center" vertical="center"/></xf></cellXfs>
  <dxfs><dxf><font><b/><color rgb="FFB00020"/></font><fill><patternFill><bgColor rgb="FFFFDAD6"/></patternFill></fill></dxf></dxfs>`,
);

const RULES = `<conditionalFormatting sqref="B4:D7"><cfRule type="cellIs" operator="lessThan" dxfId="0" priority="2"><formula>200</formula></cfRule></conditionalFormatting>
  <conditionalFormatting sqref="E4:E7"><cfRule type="dataBar" priority="1"><dataBar><cfvo type="num" val="0"/><cfvo type="max"/><color rgb="FF63C384"/></dataBar></cfRule></conditionalFormatting>`;

const SPARKLINES = `<extLst><ext><sparklineGroups><sparklineGroup type="line"><colorSeries rgb="FF0B62DB"/><sparklines>${SALES.map(
  (_, index) => `<sparkline><f>'周报'!B${index + 4}:E${index + 4}</f><sqref>F${index + 4}</sqref></sparkline>`,
).join("")}</sparklines></sparklineGroup></sparklineGroups></ext></extLst>`;

const COMMENTS = mainXml(
  "comments",
  '<authors><author>李敏</author></authors><commentList><comment ref="C5" authorId="0"><text><t>两家门店装修停业</t></text></comment></commentList>',
);

/** `name` is the name of the second sheet. */
export function weeklyReport(name = "明细"): Uint8Array {
  const rows = [
    rowXml(1, [null, "区域销售周报"], [1, 1], 'ht="42" customHeight="1"'),
    rowXml(3, ["区域", ...WEEKS, "走势"], Array(6).fill(2)),
    ...SALES.map((contents, at) => rowXml(at + 4, contents)),
  ];
  const parts: SmallPart[] = [
    {
      kind: "drawing",
      path: "xl/drawings/drawing1.xml",
      content: DRAWING,
      parts: [
        { kind: "image", path: "xl/media/logo.png", content: logo() },
        { kind: "chart", path: "xl/charts/chart1.xml", content: CHART },
      ],
    },
    { kind: "comments", path: "xl/comments1.xml", content: COMMENTS },
  ];
  return smallWorkbook(
    [
      {
        name: "周报",
        before: `<sheetViews><sheetView showGridLines="0"><pane ySplit="3" state="frozen"/></sheetView></sheetViews>
          <cols><col min="1" max="6" width="14"/><col min="7" max="9" width="11"/></cols>`,
        rows: rows.join(""),
        after: `<mergeCells><mergeCell ref="B1:F1"/></mergeCells>${RULES}<drawing r:id="rId1"/>${SPARKLINES}`,
        parts,
      },
      {
        name,
        rows: [
          `<row r="1"><c r="A1" t="inlineStr" s="3"><is><t>全年</t></is></c><c r="B1" t="inlineStr"><is><r><t>完成率 </t></r><r><rPr><b/><color rgb="FFB00020"/></rPr><t>92%</t></r></is></c></row>`,
          rowXml(2, [null, "=SUM('周报'!B4:E4)"]),
          rowXml(3, [null, '<b onclick="ran=1">甲</b>']),
        ].join(""),
        after: '<mergeCells><mergeCell ref="A1:A3"/></mergeCells>',
      },
    ],
    { parts: [{ kind: "styles", path: "xl/styles.xml", content: STYLES }] },
  );
}
