/** A budget as written by a script: formulas have no results, and the chart has no copy of its values. */
import { escapeXmlText } from "../../../../ooxml/index.ts";
import { cellAddress } from "../../../../shared/workbook/index.ts";
import { mainXml, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";

type Content = string | number | null;

/** Texts that begin with "=" are formulas. `styles` has the style of each column. */
export function rowXml(
  row: number,
  contents: readonly Content[],
  styles: readonly number[] = [],
  attributes = "",
): string {
  const cells = contents.map((content, column) => {
    const open = `<c r="${cellAddress(row - 1, column)}" s="${styles[column] ?? 0}"`;
    if (content === null) return `${open}/>`;
    if (typeof content === "number") return `${open}><v>${content}</v></c>`;
    const text = escapeXmlText(content);
    return text.startsWith("=")
      ? `${open}><f>${text.slice(1)}</f></c>`
      : `${open} t="inlineStr"><is><t>${text}</t></is></c>`;
  });
  return `<row r="${row}" ${attributes}>${cells.join("")}</row>`;
}

const TITLE = 1;
const HEADER = 2;
const MONEY = 3;
const BALANCE = 4;
const SHARE = 5;
const NOTE = 6;
const SUM = 7;

const STYLES = mainXml(
  "styleSheet",
  `<numFmts><numFmt numFmtId="164" formatCode="#,##0.00"/><numFmt numFmtId="165" formatCode="#,##0.00;[Color9]-#,##0.00"/></numFmts>
  <fonts><font><sz val="11"/></font><font><b/><sz val="16"/></font><font><b/><sz val="11"/><color rgb="FFFFFFFF"/></font><font><b/><sz val="11"/></font></fonts>
  <fills><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill>
    <fill><patternFill patternType="solid"><fgColor rgb="FF1F4E79"/></patternFill></fill></fills>
  <borders><border/><border><top style="thin"/><bottom style="double"/></border></borders>
  <cellXfs><xf/>
    <xf fontId="1"><alignment horizontal="center"/></xf>
    <xf fontId="2" fillId="2"><alignment horizontal="center"/></xf>
    <xf numFmtId="164"/><xf numFmtId="165"/><xf numFmtId="10"/>
    <xf><alignment wrapText="1" vertical="center"/></xf>
    <xf fontId="3" borderId="1" numFmtId="164"/></cellXfs>`,
);

const CHART = `<chartSpace xmlns="http://schemas.openxmlformats.org/drawingml/2006/chart"
  xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"><chart>
  <title><tx><rich><a:p><a:r><a:t>预算与实际</a:t></a:r></a:p></rich></tx></title><plotArea>
  <barChart><barDir val="col"/><grouping val="clustered"/>${["B", "C"]
    .map(
      (column, index) => `<ser><idx val="${index}"/><order val="${index}"/>
        <tx><strRef><f>'预算'!$${column}$3</f></strRef></tx>
        <cat><numRef><f>'预算'!$A$4:$A$8</f></numRef></cat><val><numRef><f>'预算'!$${column}$4:$${column}$8</f></numRef></val></ser>`,
    )
    .join("")}<axId val="10"/><axId val="100"/></barChart>
  <catAx><axId val="10"/><axPos val="l"/></catAx><valAx><axId val="100"/><axPos val="l"/><majorGridlines/></valAx></plotArea>
  <legend><legendPos val="b"/></legend></chart></chartSpace>`;

const DRAWING = mainXml(
  "wsDr",
  `<oneCellAnchor><from><col>7</col><colOff>0</colOff><row>2</row><rowOff>0</rowOff></from><ext cx="5400000" cy="2700000"/>
  <graphicFrame><nvGraphicFramePr><cNvPr name="Chart 1"/></nvGraphicFramePr><graphic><graphicData><chart r:id="rId1"/></graphicData></graphic></graphicFrame></oneCellAnchor>`,
);

const DEPARTMENTS: readonly Content[][] = [
  ["市场部", 320, 345.6, "线下活动追加两场，场地费用上涨，已于八月补批"],
  ["研发部", 860, 812.4, "两名工程师九月到岗"],
  ["销售部", 540, 561, "差旅超支"],
  ["人力资源部", 120, 96.5, null],
  ["行政部", 90, 88.2, null],
];

/** `spent` is the amount that the marketing department has spent. */
export function budgetWorkbook(spent = 345.6): Uint8Array {
  const departments = DEPARTMENTS.map(([name = null, planned = null, actual = null, note = null], at) => {
    const row = at + 4;
    const contents = [name, planned, at === 0 ? spent : actual, `=C${row}-B${row}`, `=C${row}/B${row}`, note];
    return rowXml(row, contents, [0, MONEY, MONEY, BALANCE, SHARE, NOTE]);
  });
  const rows = [
    rowXml(1, ["2026 年第三季度部门预算执行情况"], [TITLE]),
    rowXml(2, ["草稿"], [], 'hidden="1"'),
    rowXml(3, ["部门", "预算（万元）", "实际（万元）", "差额", "执行率", "说明"], Array(6).fill(HEADER)),
    ...departments,
    rowXml(9, ["合计", "=SUM(B4:B8)", "=SUM(C4:C8)", "=SUM(D4:D8)", "=C9/B9"], [SUM, SUM, SUM, SUM, SHARE]),
    rowXml(11, ["超支部门", '=COUNTIF(D4:D8,">0")']),
  ];
  const widths = [16, 14, 14, 12, 10, 28].map(
    (width, at) => `<col min="${at + 1}" max="${at + 1}" width="${width}" customWidth="1"/>`,
  );
  const details = Array.from({ length: 2000 }, (_, at) =>
    rowXml(at + 1, [`单据 ${at + 1}`, (at * 37) % 997, at === 1999 ? "最后一张" : null]),
  );
  const chart = { kind: "chart", path: "xl/charts/chart1.xml", content: CHART };
  return smallWorkbook(
    [
      {
        name: "预算",
        before: `<sheetViews><sheetView workbookViewId="0"><pane xSplit="1" ySplit="3" state="frozen"/></sheetView></sheetViews><cols>${widths.join("")}</cols>`,
        rows: rows.join(""),
        after: '<mergeCells><mergeCell ref="A1:F1"/></mergeCells><drawing r:id="rId1"/>',
        parts: [{ kind: "drawing", path: "xl/drawings/drawing1.xml", content: DRAWING, parts: [chart] }],
      },
      { name: "明细", rows: details.join("") },
      { name: "备用" },
    ],
    { parts: [{ kind: "styles", path: "xl/styles.xml", content: STYLES }] },
  );
}
