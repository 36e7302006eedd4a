import { describe, expect, it } from "vitest";
import { parseTheme, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { corpusDecks, themeXml } from "../../../testing/index.ts";
import type { ChartModel } from "../../model/index.ts";
import { CHART_PART_RE, PackageArchive } from "../../package/index.ts";
import { parseChartExXml, parseChartXml } from "../index.ts";

const theme = parseTheme(themeXml());
const set = (name: string, val: string | number) => `<c:${name} val="${val}"/>`;
const points = (...texts: (string | number)[]) =>
  texts.map((text, idx) => `<c:pt idx="${idx}"><c:v>${text}</c:v></c:pt>`).join("");
const numbers = (name: string, cache: string) =>
  `<c:${name}><c:numRef><c:numCache>${cache}</c:numCache></c:numRef></c:${name}>`;
const series = (extra = "", values = numbers("val", points(1, 2))) => `<c:ser>${extra}${values}</c:ser>`;
const plot = (name: string, content = series()) => `<c:${name}Chart>${content}</c:${name}Chart>`;
const fill = (color: string) => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`;
const text = (attributes: string, body = "") =>
  `<c:txPr><a:bodyPr ${body}/><a:p><a:pPr><a:defRPr ${attributes}/></a:pPr></a:p></c:txPr>`;
const named = series(`<c:tx><c:strRef><c:strCache>${points("Sales")}</c:strCache></c:strRef></c:tx>`);
const emptyTitle = `<c:title>${set("overlay", 0)}</c:title>`;

function parse(plotArea: string, chart = "", space = ""): ChartModel | undefined {
  const xml = `<c:chartSpace>${space}<c:chart><c:plotArea>${plotArea}</c:plotArea>${chart}</c:chart></c:chartSpace>`;
  return parseChartXml(xml, theme);
}

describe("parseChartXml", () => {
  it.each([
    ["malformed XML", "<c:barChart>"],
    ["an unknown plot", plot("waterfall")],
    ["a series without a cache", plot("bar", series("", "<c:val><c:numRef><c:f>A!B1</c:f></c:numRef></c:val>"))],
  ])("returns nothing for %s", (_, plotArea) => expect(parse(plotArea)).toBeUndefined());

  it("gives only the fields that a plain chart has", () => {
    expect(
      parseChartXml(`<c:chartSpace><c:chart><c:plotArea>${plot("bar")}</c:plotArea></c:chart></c:chartSpace>`),
    ).toStrictEqual({
      kind: "bar",
      categories: ["", ""],
      series: [{ values: [1, 2], dataLabels: false }],
      barDir: "col",
      gapWidthPct: 150,
    });
  });

  it("a series with a gradient also has the colour of its middle", () => {
    const gradient = { type: "gradient", stops: ["1", "2", "3"].map((color, pos) => ({ pos, color })) } as const;
    const styled = plot("bar", series("<c:spPr/>"));
    const xml = `<c:chartSpace><c:chart><c:plotArea>${styled}</c:plotArea></c:chart></c:chartSpace>`;
    expect(parseChartXml(xml, theme, () => gradient)?.series[0]).toMatchObject({ fill: gradient, color: "2" });
  });

  it("orders a combination's plots by kind and finds its secondary axis", () => {
    const right = `<c:valAx>${set("axId", 9)}${set("axPos", "r")}<c:scaling>${set("max", 5)}</c:scaling></c:valAx>`;
    const line = plot("line", series() + set("axId", 9));
    expect(parse(line + plot("bar") + right)).toMatchObject({
      kind: "bar",
      series: [{ plotKind: "bar" }, { plotKind: "line", secondaryAxis: true, marker: false }],
      valAxis2: { max: 5 },
    });
    expect(parse(line + right)).not.toHaveProperty("valAxis2");
  });

  it("missing points of a cache stay gaps, and a huge declared count is limited", () => {
    const valuesOf = (cache: string) => parse(plot("bar", series("", numbers("val", cache))))!.series[0]!.values;
    const at = (idx: number, value: string) => `<c:pt idx="${idx}"><c:v>${value}</c:v></c:pt>`;
    expect(valuesOf(set("ptCount", 3) + at(0, " 1e1 ") + at(2, "0x1") + at(4, "5"))).toStrictEqual([
      10,
      undefined,
      undefined,
      undefined,
      5,
    ]);
    expect(valuesOf(set("ptCount", 4e9) + at(0, "1") + at(4e9, "2")).length).toBeLessThan(30_000);
  });

  it.each([
    ["m/d/yyyy", "3/15/2024"],
    ["yyyy\\-mm\\-dd", "2024-03-15"],
    ["mmm-yy", "Mar-24"],
    ["d-mmm", "15-Mar"],
    ["mmmm yyyy", "March 2024"],
    ["yyyym", "20243"],
    ["0.0", "45366"],
    ["[$-409]mmm\\-yy;@", "Mar-24"],
  ])("shows a date category formatted %s as %s", (format, shown) => {
    const categories = numbers("cat", `<c:formatCode>${format}</c:formatCode>${points(45366)}`);
    expect(parse(plot("line", series(categories)))?.categories).toEqual([shown]);
  });

  it("reads every level of grouped categories", () => {
    const levels = `<c:lvl>${points("a", "b")}</c:lvl><c:lvl>${points("G", "")}</c:lvl><c:lvl>${points("H")}</c:lvl>`;
    const cat = `<c:cat><c:multiLvlStrRef><c:multiLvlStrCache>${levels}</c:multiLvlStrCache></c:multiLvlStrRef></c:cat>`;
    expect(parse(plot("bar", series(cat)))).toMatchObject({
      categories: ["a", "b"],
      categoryGroups: [[{ label: "G", start: 0 }], [{ label: "H", start: 0 }]],
    });
  });

  const painted = `<c:spPr>${fill("111111")}<a:ln w="25400">${fill("222222")}<a:prstDash val="dash"/></a:ln></c:spPr>`;
  const axis = (name: string, content: string) => `${plot("bar")}<c:${name}>${content}</c:${name}>`;
  it.each<[string, string, object, string?]>([
    ["a doughnut", plot("doughnut"), { kind: "pie", holePct: 50 }],
    ["a pie", plot("pie3D", set("varyColors", 0) + series()), { holePct: 0, varyColors: false, pseudo3D: true }],
    [
      "a 3D pie that is turned",
      plot("pie3D"),
      { firstSliceAngDeg: 60 },
      `<c:view3D>${set("rotX", 30)}${set("rotY", 60)}</c:view3D>`,
    ],
    [
      "a surface",
      plot(
        "surface",
        `${series()}${set("wireframe", 0)}<c:bandFmts><c:bandFmt>${set("idx", 1)}${painted}</c:bandFmt></c:bandFmts>`,
      ),
      { kind: "surface", surface: { rotX: 90, rotY: 0, depthPct: 100, bandColors: [undefined, "#111111"] } },
    ],
    ["3D bars", plot("bar3D"), { bar3D: { rotX: 15, rotY: 20, depthPct: 100, rAngAx: true, serAxLabels: false } }],
    [
      "stock",
      plot("stock", `${series()}<c:hiLowLines/>`),
      { kind: "line", stock: { hiLowLines: true, upDownBars: false }, series: [{ fromStock: true, marker: true }] },
    ],
    [
      "what joins plain lines",
      plot("line", `${series()}<c:dropLines/><c:upDownBars><c:upBars>${painted}</c:upBars></c:upDownBars>`),
      {
        stock: { hiLowLines: false, dropLines: {}, upBar: { fill: "#111111", outline: { color: "#222222" } } },
        series: [{ joined: true, marker: false }],
      },
    ],
    [
      "a trendline",
      plot("bar", series(`<c:trendline>${painted}${set("trendlineType", "poly")}${set("order", 3)}</c:trendline>`)),
      { series: [{ trendlines: [{ fit: "poly", order: 3, color: "#222222", widthPt: 2, dash: "dash" }] }] },
    ],
    ["a bar's colour", plot("bar", series(painted)), { series: [{ color: "#111111", dash: "dash", lineWidthPt: 2 }] }],
    ["a line's colour", plot("line", series(painted)), { series: [{ color: "#222222" }] }],
    [
      "bubbles",
      plot("bubble", series(painted, numbers("yVal", points(1)) + numbers("bubbleSize", points(3)))),
      { kind: "scatter", series: [{ color: "#111111", bubbleSizes: [3] }] },
    ],
    [
      "points",
      plot("pie", series(`<c:dPt>${set("idx", 1)}${set("explosion", 0)}${painted}</c:dPt>`)),
      { series: [{ pointColors: [undefined, "#111111"], pointExplosionPct: [undefined, 0] }] },
    ],
    [
      "bare gridlines",
      axis("valAx", "<c:majorGridlines/>"),
      { valAxis: { gridColor: "#E6E6E6", gridColorAuto: true } },
    ],
    [
      "turned labels",
      axis("catAx", text('sz="0"', 'rot="-2700000"')),
      { catAxis: { labelRotDeg: -45, labelSizePt: 0 } },
    ],
    [
      "lines that are switched off",
      `${plot("bar")}<c:valAx><c:spPr><a:ln><a:noFill/></a:ln></c:spPr></c:valAx><c:catAx><c:majorGridlines><c:spPr><a:ln><a:noFill/></a:ln></c:spPr></c:majorGridlines>${set("majorTickMark", "out")}</c:catAx>`,
      { valAxis: { lineHidden: true }, catAxis: { majorTickMark: "out" } },
    ],
    [
      "axes that cross elsewhere",
      `${plot("bar")}<c:catAx>${set("crossesAt", 100)}</c:catAx><c:valAx><c:scaling>${set("logBase", 10)}</c:scaling>${set("crosses", "max")}</c:valAx>`,
      { catAxis: { crossing: 100 }, valAxis: { crossing: "max", logBase: 10 } },
    ],
    [
      "the units of an axis, and their name",
      `${plot("bar")}<c:valAx><c:dispUnits>${set("builtInUnit", "tenThousands")}<c:dispUnitsLbl/></c:dispUnits></c:valAx>`,
      { valAxis: { displayUnit: 10_000, unitLabel: { text: "万" } } },
    ],
    ["upright labels", axis("catAx", text("", 'vert="eaVert"')), { catAxis: { labelStacked: true } }],
    [
      "columns in two groups with axes of their own",
      `<c:barChart>${series()}${set("axId", 1)}</c:barChart><c:barChart>${series()}${set("gapWidth", 300)}${set("axId", 2)}</c:barChart>` +
        `<c:valAx>${set("axId", 1)}</c:valAx><c:valAx>${set("axId", 2)}${set("delete", 1)}</c:valAx>`,
      { secondBarGroup: { gapWidthPct: 300 }, series: [{}, { inSecondGroup: true }] },
    ],
    ["a date axis", axis("dateAx", set("axId", 1)), { catAxis: { isDate: true } }],
    [
      "category labels",
      plot("bar", series(`<c:dLbls>${set("showCatName", 1)}</c:dLbls>`)),
      { dataLabels: true, series: [{ dataLabels: true, labelLook: { cat: true, val: false } }] },
    ],
    [
      "a deleted label",
      `${plot("bar", series(`<c:dLbls><c:dLbl>${set("idx", 2)}${set("delete", 1)}</c:dLbl>${set("showVal", 1)}</c:dLbls>`))}`,
      { dataLabelPoints: [{ idx: 2, on: false, serIdx: 0 }] },
    ],
    [
      "a label that was moved",
      plot(
        "pie",
        series(
          `<c:dLbls><c:dLbl>${set("idx", 1)}<c:layout><c:manualLayout>${set("x", 0.1)}${set("y", -0.2)}</c:manualLayout></c:layout></c:dLbl>${set("showVal", 1)}${set("showLeaderLines", 1)}</c:dLbls>`,
        ),
      ),
      { dataLabelPoints: [{ idx: 1, movedBy: { x: 0.1, y: -0.2 }, leaderLine: {} }] },
    ],
  ])("reads %s", (_, plotArea, expected, chart) => expect(parse(plotArea, chart)).toMatchObject(expected));

  it.each([
    ["fixedVal", set("val", 2), [2, 2, 2], [2, 2, 2]],
    ["percentage", set("val", 50), [1, 1.5, 2], [1, 1.5, 2]],
    ["stdDev", set("val", 1), [2, 1, 0], [0, 1, 2]],
    ["stdErr", "", [1, 1, 1].map((one) => one / Math.sqrt(3)), [1, 1, 1].map((one) => one / Math.sqrt(3))],
    ["cust", numbers("plus", points(4)) + numbers("minus", points(1, 2, 3)), [4, 4, 4], [1, 2, 3]],
  ])("measures error bars of the type %s", (type, amounts, plus, minus) => {
    const bars = `<c:errBars>${set("errValType", type)}${amounts}</c:errBars>`;
    const [model] = parse(plot("bar", series(bars, numbers("val", points(2, 3, 4)))))!.series;
    expect(model!.errorBars).toStrictEqual([{ plus, minus }]);
  });

  it.each([
    [set("legendPos", "Bottom"), "b", undefined],
    [set("legendPos", "constructor"), "r", undefined],
    ["<c:layout/>", "r", true],
    [set("legendPos", "t") + text('baseline="-2147483648"'), undefined, undefined],
    ["", undefined, undefined],
  ])("places the legend %s", (content, position, overlay) => {
    const model = parse(plot("bar"), `<c:legend>${content}</c:legend>`);
    expect([model?.legendPos, model?.legendOverlay]).toEqual([position, overlay]);
  });

  it.each([
    [named, emptyTitle, "Sales"],
    [named + named, emptyTitle, "Chart Title"],
    [named, emptyTitle + set("autoTitleDeleted", 1), undefined],
    [named, set("autoTitleDeleted", 0), "Sales"],
    [named + named, set("autoTitleDeleted", 0), undefined],
    [named, "", undefined],
    [
      named,
      "<c:title><c:tx><c:rich><a:p><a:r><a:t>Q1</a:t></a:r></a:p><a:p><a:r><a:t>Up</a:t></a:r></a:p></c:rich></c:tx></c:title>",
      "Q1Up",
    ],
  ])("finds the title %#", (content, chart, title) => expect(parse(plot("bar", content), chart)?.title).toBe(title));

  it("formats that a title's run doesn't have come from its paragraph", () => {
    const paragraph = `<a:p><a:pPr><a:defRPr sz="1400" b="0"/></a:pPr><a:r><a:rPr lang="en" b="1"/><a:t>T</a:t></a:r></a:p>`;
    const titled = (rich: string) => parse(plot("bar"), `<c:title><c:tx><c:rich>${rich}</c:rich></c:tx></c:title>`);
    expect(titled(paragraph)).toMatchObject({ titlePt: 14, titleBold: true });
    expect(titled(paragraph.replace(' b="1"', ""))).toMatchObject({ titlePt: 14, titleBold: false });
  });

  describe("formats of texts", () => {
    const latin = (font: string) => `<a:latin typeface="${font}"/><a:ea typeface="+mn-ea"/>`;
    const look = (attributes: string, fonts = latin("+mn-lt")) =>
      `<c:txPr><a:p><a:pPr><a:defRPr ${attributes}>${fonts}</a:defRPr></a:pPr></a:p></c:txPr>`;
    const labelled = (...looks: string[]) =>
      looks.map((one) => series(`<c:dLbls>${one}${set("showVal", 1)}</c:dLbls>`)).join("");

    it.each<[string, string, object]>([
      ["usual", look('sz="1800" b="0"'), { defaultTextPt: 18 }],
      ["bold", look('b="1"'), { defaultTextBold: true, legendBold: false }],
      [
        "in a font of its own",
        look("", latin("Arial")),
        {
          defaultTextFont: "Arial",
          defaultTextThemeFonts: { eaFont: "+mn-ea" },
          legendFont: "+mn-lt",
          legendEaFont: "+mn-ea",
        },
      ],
    ])("a legend only has the formats that differ from the chart's text, which is %s", (_, space, looks) => {
      const model = parse(plot("bar"), `<c:legend>${look('sz="1200" b="0" i="0"')}</c:legend>`, space)!;
      const stated = Object.entries(model).filter(([name]) => /^(?:defaultText|legend(?!Pos|Overlay))/.test(name));
      expect(Object.fromEntries(stated)).toStrictEqual({ ...looks, legendPt: 12 });
    });

    it("formats that the labels of all series have in common are stored once", () => {
      const model = parse(plot("bar", labelled(look('sz="900" b="1"'), look('sz="900"')) + series()));
      expect(model).toMatchObject({ dataLabelPt: 9, series: [{ labelLook: { bold: true } }, {}, {}] });
      expect(model).not.toHaveProperty("dataLabelBold");
      expect(model).not.toHaveProperty("series.0.labelLook.sizePt");
    });
  });

  it("dates have the format of their axis, unless it is linked to the cells", () => {
    const categories = numbers("cat", `<c:formatCode>m/d/yyyy</c:formatCode>${points(45366)}`);
    const shown = (linked: number) => {
      const axis = `<c:catAx><c:numFmt formatCode="mmm yy" sourceLinked="${linked}"/></c:catAx>`;
      return parse(plot("line", series(categories)) + axis)?.categories;
    };
    expect([shown(0), shown(1)]).toEqual([["Mar 24"], ["3/15/2024"]]);
  });

  it("a value axis that is linked to the cells has the format of the first series", () => {
    const values = numbers("val", `<c:formatCode>0%</c:formatCode>${points(0.5)}`);
    const formatOf = (linked: number, code: string) => {
      const axis = `<c:valAx><c:numFmt formatCode="${code}" sourceLinked="${linked}"/></c:valAx>`;
      return parse(plot("bar", series(values)) + axis)?.valAxis?.numFmt;
    };
    expect([formatOf(1, "General"), formatOf(0, "General"), formatOf(0, "0.0")]).toEqual(["0%", undefined, "0.0"]);
  });

  it("a title has separate lines", () => {
    const run = (text: string) => `<a:r><a:t>${text}</a:t></a:r>`;
    const linesOf = (rich: string) =>
      parse(plot("bar"), `<c:title><c:tx><c:rich>${rich}</c:rich></c:tx></c:title>`)?.titleLines;
    expect(linesOf(`<a:p>${run("Q")}${run("1")}<a:br/>${run("Up")}</a:p><a:p>${run("2024")}</a:p>`)).toEqual([
      "Q1",
      "Up",
      "2024",
    ]);
    expect(linesOf(`<a:p>${run("Q1")}</a:p><a:p/>`)).toBeUndefined();
  });

  it("the paragraphs of an axis title are joined by a space", () => {
    const rich = ["Sales", "in euros"].map((line) => `<a:p><a:r><a:t>${line}</a:t></a:r></a:p>`).join("");
    const axis = `<c:valAx><c:title><c:tx><c:rich>${rich}</c:rich></c:tx></c:title></c:valAx>`;
    expect(parse(plot("bar") + axis)?.valAxis?.title).toBe("Sales in euros");
  });

  it.each(["strLit", "numLit"])("reads a typed series name and categories in a %s", (list) => {
    const typed = `<c:tx><c:v>Sales</c:v></c:tx><c:cat><c:${list}>${points(2023, 2024)}</c:${list}></c:cat>`;
    const chart = parse(plot("bar", series(typed)));
    expect(chart).toMatchObject({ categories: ["2023", "2024"], series: [{ name: "Sales" }] });
  });

  it.each([
    [5, 3, ["#888888", "#A5A5A5", "#CBCBCB"]],
    [2, 3, Object.values(theme.colors).slice(4, 10)],
    [1, 2, ["#5F5F5F", "#B3B3B3"]],
  ])(
    "gives the series of a chart in style %d, of which there are %d, colours to tell them apart",
    (style, count, colors) => {
      const all = Array.from({ length: count }, (_, idx) => series(set("idx", idx))).join("");
      const chart = parse(plot("bar", all), "", set("style", style));
      expect(chart?.themePalette?.slice(0, colors.length)).toEqual(colors);
    },
  );

  it("a chart style with shading gives series gradients and thicker lines, unless they have their own fill", () => {
    const phClr = '<a:schemeClr val="phClr"/>';
    const plain = `<a:solidFill>${phClr}</a:solidFill></a:fillStyleLst>`;
    const shaded = `<a:gradFill><a:gsLst><a:gs pos="0">${phClr}</a:gs></a:gsLst></a:gradFill></a:fillStyleLst>`;
    const style = `<mc:AlternateContent><mc:Choice><c14:style val="118"/></mc:Choice><mc:Fallback>${set("style", 18)}</mc:Fallback></mc:AlternateContent>`;
    const own = series(`<c:spPr>${fill("111111")}</c:spPr>`);
    const chart = parseChartXml(
      `<c:chartSpace>${style}<c:chart><c:plotArea>${plot("bar", series() + own)}</c:plotArea></c:chart></c:chartSpace>`,
      parseTheme(themeXml().replace(plain, shaded)),
    );
    expect(chart).toMatchObject({ seriesLinePt: 2.5, seriesMarkerPt: 9 });
    expect(chart?.series.map((one) => one.fill)).toMatchObject([
      { stops: [{ color: theme.colors.accent1 }] },
      undefined,
    ]);
  });

  it("reads how pictures fill bars", () => {
    const picture = { type: "image", mediaRef: "a.png", mode: "stretch" } as const;
    const filled = (options: string) => series(`<c:spPr/><c:pictureOptions>${options}</c:pictureOptions>`);
    const bars = plot(
      "bar",
      filled(set("pictureFormat", "stretch")) +
        filled(set("pictureFormat", "stack")) +
        filled(set("pictureFormat", "stackScale") + set("pictureStackUnit", 10)),
    );
    const xml = `<c:chartSpace><c:chart><c:plotArea>${bars}</c:plotArea></c:chart></c:chartSpace>`;
    const fills = parseChartXml(xml, theme, () => picture)?.series.map((one) => one.fill);
    expect(fills).toEqual([picture, { ...picture, piles: {} }, { ...picture, piles: { units: 10 } }]);
  });

  it.each([
    ["", [4, 5]],
    [set("splitType", "pos") + set("splitPos", 1), [5]],
    [set("splitType", "val") + set("splitPos", 4), [1, 5]],
    [set("splitType", "percent") + set("splitPos", 20), [1, 3, 5]],
    [`${set("splitType", "cust")}<c:custSplit>${set("secondPiePt", 0)}</c:custSplit>`, [0]],
  ])("hands slices to the second plot by %j", (split, expected) => {
    const slices = series("", numbers("val", points(8, 2, 6, 4, 9, 1)));
    const chart = parse(plot("ofPie", set("ofPieType", "bar") + slices + split));
    expect(chart?.secondPlot).toMatchObject({ kind: "bar", points: expected });
  });

  it.skipIf(corpusDecks().length === 0)(
    "reads the corpus' charts that have cached values in a known plot",
    async () => {
      for (const { name, bytes } of corpusDecks()) {
        const archive = await PackageArchive.open(bytes).catch(() => undefined);
        for (const path of archive?.entries.keys() ?? []) {
          const xml = CHART_PART_RE.test(path) ? archive!.readText(path)! : "";
          const isReadable = /<c:(bar|line|pie|area)Chart>.*<c:val>.*<c:numCache>.*<c:pt /s.test(xml);
          if (isReadable) expect(parseChartXml(xml)?.series.length, `${name} ${path}`).toBeGreaterThan(0);
        }
      }
    },
    60_000,
  );
});

describe("parseChartExXml", () => {
  const level = (count: number, ...texts: string[]) =>
    `<cx:lvl ptCount="${count}">${texts.map((value, idx) => `<cx:pt idx="${idx}">${value}</cx:pt>`).join("")}</cx:lvl>`;
  const data = `<cx:data id="0"><cx:strDim>${level(2, "a", "b")}${level(2, "G")}</cx:strDim><cx:numDim>${level(2, "1", "x", "3")}</cx:numDim></cx:data>`;
  const extended = (layout: string, { inSeries = "", axes = "", title = "" } = {}, slideTheme?: ThemeModel) =>
    parseChartExXml(
      `<cx:chartSpace><cx:chartData>${data}</cx:chartData><cx:chart>${title}<cx:plotArea><cx:plotAreaRegion>` +
        `<cx:series layoutId="${layout}"><cx:dataId val="7"/>${inSeries}</cx:series></cx:plotAreaRegion>${axes}</cx:plotArea></cx:chart></cx:chartSpace>`,
      slideTheme,
    );

  it("reads a funnel, with the gap of its only axis", () => {
    const axes = '<cx:axis><cx:catScaling gapWidth="0.5"/></cx:axis>';
    expect(extended("funnel", { axes, title: "<cx:title/>" })).toStrictEqual({
      kind: "funnel",
      categories: ["a", "b"],
      series: [{ values: [1, undefined] }],
      title: "Chart Title",
      gapWidthPct: 50,
    });
    expect(extended("funnel", { axes: axes + axes })).not.toHaveProperty("gapWidthPct");
  });

  it("the text of a funnel has the text colour of its slide", () => {
    const dark = { colors: { dk1: "#000000", lt1: "#FFFFFF" }, clrMap: { tx1: "lt1" } };
    expect(extended("funnel", {}, dark)).toMatchObject({ themeTextColor: "#FFFFFF" });
  });

  it("reads a title without formats, and the labels of a funnel", () => {
    const title = "<cx:title><cx:tx><cx:txData><cx:v>Steps</cx:v></cx:txData></cx:tx></cx:title>";
    const inSeries = '<cx:dataLabels><cx:visibility seriesName="0" categoryName="0" value="1"/></cx:dataLabels>';
    expect(extended("funnel", { title, inSeries })).toMatchObject({
      title: "Steps",
      series: [{ dataLabels: true, labelLook: { val: true, cat: false } }],
    });
  });

  it("reads how the texts of a funnel look", () => {
    const look = (font: string) =>
      `<cx:txPr><a:p><a:pPr><a:defRPr><a:latin typeface="${font}"/></a:defRPr></a:pPr></a:p></cx:txPr>`;
    const labels = `<cx:dataLabels><cx:visibility value="1"/>${look("Labels")}</cx:dataLabels>`;
    const texts = { title: `<cx:title>${look("Title")}</cx:title>`, axes: `<cx:axis>${look("Axis")}</cx:axis>` };
    expect(extended("funnel", { ...texts, inSeries: labels })).toMatchObject({
      titleFont: "Title",
      catAxis: { labelFont: "Axis" },
      dataLabelFont: "Labels",
    });
  });

  it("reads a sunburst's levels and colours, and declines other layouts", () => {
    const inSeries = `<cx:dataPt idx="1"><cx:spPr>${fill("ABCDEF")}</cx:spPr></cx:dataPt>`;
    expect(extended("sunburst", { inSeries })?.sunburst).toEqual({
      levels: [
        ["a", "b"],
        ["G", ""],
      ],
      sizes: [1, undefined],
      pointColors: [undefined, "#ABCDEF"],
    });
    expect(extended("waterfall")).toBeUndefined();
  });
});
