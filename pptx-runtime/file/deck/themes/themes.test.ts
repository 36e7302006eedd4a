import { describe, expect, test } from "vitest";
import { chromaOf, colorDistance, hslOf, luminance, parseTheme } from "../../../../ooxml/drawing/portable.ts";
import { addContentTypeOverride } from "../../../../ooxml/index.ts";
import {
  comparePackages,
  editDeck,
  NO_DIFFERENCE,
  shapeXml,
  slideAt,
  solidFillXml,
  tableXml,
  themeXml,
} from "../../../testing/index.ts";
import {
  applyThemeToArchive,
  createTemplateFamily,
  linkThemeFonts,
  listSlideLayouts,
  prepareInsertSlideWithLayout,
  relate,
  remapDeckColors,
  type TemplateFamilySpec,
  type ThemeSpec,
} from "../../index.ts";
import { captures, partOf } from "../deck.fixture.ts";

const colors = { accent1: "#0F3C78", accent2: "#2A6F97", lt1: "#F8FAFC", dk1: "#0f172a" };
const theme = { name: "Sea & $&", colors, majorFont: "Georgia" };

test("applyThemeToArchive changes all themes of a deck, and nothing if it is repeated", async () => {
  const { result, reopened } = await editDeck({ masters: [{}, {}] }, (opened) => [
    applyThemeToArchive(opened, theme),
    applyThemeToArchive(opened, theme),
  ]);
  expect(result).toEqual([2, 0]);
  const xml = partOf(reopened, "ppt/theme/theme2.xml");
  expect(xml).toContain('<a:clrScheme name="Sea &amp; $&amp;"><a:dk1><a:srgbClr val="0F172A"/></a:dk1>');
  expect(parseTheme(xml)).toMatchObject({ majorFont: "Georgia", colors: { accent2: "#2A6F97" } });
  expect(parseTheme(xml).minorFont).not.toBe("Georgia");
});

/** The fills of shapes, each on a page of its own or all on one, as they are painted under another theme. */
async function restyledFills(fills: readonly string[], spec: ThemeSpec, { masters = [{}], onOnePage = false } = {}) {
  const fillXml = (color: string) => {
    const [, slot = color, modifiers = ""] = /^(\w+)(<.*)$/.exec(color) ?? [];
    const reference = `<a:solidFill><a:schemeClr val="${slot}">${modifiers}</a:schemeClr></a:solidFill>`;
    return /^\w{6}$/.test(color) ? solidFillXml(color) : reference;
  };
  const shapes = fills.map((color) => shapeXml({ properties: fillXml(color) }));
  const { reopened } = await editDeck({ slides: onOnePage ? [shapes.join("")] : shapes, masters }, (opened) => {
    remapDeckColors(opened, spec);
    applyThemeToArchive(opened, spec);
  });
  return reopened.deck.slides.flatMap(({ elements }) =>
    elements.map((shape) => ("fill" in shape && shape.fill?.type === "solid" ? shape.fill.color : "")),
  );
}

const BLUES = {
  dk1: "#102A43",
  lt1: "#FFFFFF",
  dk2: "#243B53",
  lt2: "#F0F4F8",
  folHlink: "#7C3AED",
  accent1: "#1D4ED8",
  accent2: "#2563EB",
  accent3: "#3B82F6",
  accent4: "#60A5FA",
  accent5: "#93C5FD",
};
const blue = { name: "Blue", colors: BLUES };
const hueOf = (color: string) => 360 * hslOf(color)[0];
const light = (color: string | undefined) => luminance(color ?? "") ?? Number.NaN;

test("a new theme also changes colours that aren't references, like the theme colours that they resemble", async () => {
  const masters = themed({ accent1: "C00000", accent2: "ED7D31" });
  const fills = ["accent1", "accent2", "C00000", "F2DCDB", "C55A11", "7F7F7F", "F3EFE6"];
  const now = await restyledFills(fills, green, { masters });
  expect(now.slice(0, 3)).toEqual([GREENS.accent1, GREENS.accent2, GREENS.accent1]);
  const [tint = "", shade = ""] = now.slice(3, 5);
  expect([hueOf(tint), hueOf(shade)]).toEqual(
    [GREENS.accent1, GREENS.accent2].map((color) => expect.closeTo(hueOf(color), -1)),
  );
  expect([light(tint) > 0.7, light(shade) < light(GREENS.accent2)]).toEqual([true, true]);
  expect(now.slice(5)).toEqual(["#7F7F7F", "#F3EFE6"]);
});

test("different fills on a page remain distinguishable in a theme with shades of a single colour", async () => {
  const fills = ["C00000", "E36C09", "7F6000", "548235"];
  const now = await restyledFills(fills, blue, { onOnePage: true });
  const distances = now.flatMap((color, at) => now.slice(at + 1).map((other) => colorDistance(color, other)));
  expect(Math.min(...distances)).toBeGreaterThan(50);
});

test("a brand theme's colours are shown exactly as given, and greys stay", async () => {
  const brand = { accent1: "#2E7D32", accent2: "#66BB6A", accent3: "#FFA000", accent4: "#00897B", dk2: "#1B5E20" };
  const fills = ["accent1", "5B2A86", "accent2", "F2F2F2", "7F7F7F"];
  const masters = themed({ accent1: "5B2A86", accent2: "FF8A5B" });
  const now = await restyledFills(fills, { name: "Green", colors: brand }, { masters, onOnePage: true });
  expect(now).toEqual(["#2E7D32", "#2E7D32", "#66BB6A", "#F2F2F2", "#7F7F7F"]);
});

const GREENS = { accent1: "#2E7D32", accent2: "#43A047", accent3: "#FFA000", accent4: "#00897B", accent5: "#A5D6A7" };
const green = { name: "Green", colors: { ...GREENS, accent6: "#D1495B" } };

test("the main colour of a deck is the one with the largest area, and not the most frequent one", async () => {
  const [wine, plum, gold] = ["7B2D4E", "4A2545", "C9A227"];
  const ground = (color: string) => `<p:bg><p:bgPr>${solidFillXml(color)}<a:effectLst/></p:bgPr></p:bg>`;
  const page = {
    shapes: [dot(wine, 3e6), ...Array.from({ length: 9 }, () => dot(gold, 1e5))],
    background: ground("12304F"),
  };
  const { reopened } = await editDeck({ slides: [{ background: ground(plum) }, page, page, page] }, (opened) => {
    remapDeckColors(opened, green);
    applyThemeToArchive(opened, green);
  });
  const [cover, { elements = [] } = {}] = reopened.deck.slides;
  const fills = [cover?.background, ...elements.map((shape) => ("fill" in shape ? shape.fill : undefined))];
  const hues = fills.map((fill) => (fill?.type === "solid" ? hueOf(fill.color) : Number.NaN));
  const [main, accent] = [GREENS.accent1, GREENS.accent3].map((color) => expect.closeTo(hueOf(color), -1));
  expect(hues.slice(0, 3)).toEqual([main, main, accent]);
});

test("in a new theme, pale cards stay pale and dark bars stay dark, also if they refer to theme colours", async () => {
  const tint = 'accent1<a:lumMod val="20000"/><a:lumOff val="80000"/>';
  const masters = themed({ accent1: "1F4E79" });
  const [bar, ...cards] = await restyledFills(["0B2545", "E8F1F8", tint], green, { masters });
  expect(light(bar)).toBeLessThan(0.03);
  expect(cards.map((card) => [light(card) > 0.7, chromaOf(card) < 40])).toEqual([
    [true, true],
    [true, true],
  ]);
});

test("a new theme's accent that is too light for white text is darkened, unless it is yellow", async () => {
  const masters = themed({ accent1: "1F4E79", accent2: "C0504D", accent3: "4BACC6" });
  const colors = { accent1: "#1D4ED8", accent2: "#BFDBFE", accent3: "#FFCC00" };
  const [, pale, yellow] = await restyledFills(
    ["accent1", "accent2", "accent3"],
    { name: "Bright", colors },
    { masters },
  );
  expect([light(pale) < 0.36, hueOf(pale!), yellow]).toEqual([true, expect.closeTo(hueOf("#BFDBFE"), -1), "#FFCC00"]);
});

test("a brand theme with few colours replaces all colours of a deck, which remain distinguishable", async () => {
  const colors = { accent1: "#E30613", accent2: "#FFCC00", dk2: "#3C3C3B" };
  const fills = ["4285F4", "EA4335", "FBBC04", "34A853"];
  const now = await restyledFills(["4285F4", ...fills], { name: "Red and gold", colors }, { onOnePage: true });
  const distances = now.slice(1).flatMap((color, at) => now.slice(at + 2).map((other) => colorDistance(color, other)));
  expect([now[0], now[3], Math.min(...distances) > 50]).toEqual([colors.accent1, colors.accent2, true]);
  expect(now.filter((color) => fills.includes(color.slice(1)))).toEqual([]);
});

test("colours that get shades of one green remain distinguishable from each other and from the white page", async () => {
  const now = await restyledFills(["0B4F6C", "01BAEF", "F58A07", "7FB7BE"], green, { onOnePage: true });
  const distances = now.flatMap((color, at) => now.slice(at + 1).map((other) => colorDistance(color, other)));
  expect([Math.min(...distances) > 50, Math.max(...now.map(light)) < 0.7]).toEqual([true, true]);
});

test("a red warning doesn't become green in a green theme", async () => {
  const colors = { ...GREENS, accent3: "#9CCC65" };
  const [, , warning = ""] = await restyledFills(["22D3EE", "22D3EE", "F87171"], { name: "Green", colors }, {});
  expect(Math.cos((hueOf(warning) * Math.PI) / 180)).toBeGreaterThan(0.5);
});

test("muted colours are kept on a page that also has a strong one", async () => {
  const fills = ["243B53", "829AB1", "D64545"];
  expect(await restyledFills(fills, blue, { onOnePage: true })).toEqual(["#243B53", "#829AB1", BLUES.accent1]);
  expect(await restyledFills(["829AB1"], blue)).toEqual([BLUES.accent1]);
});

test.each<ThemeSpec["colors"]>([{ accent1: "#1D4ED8" }, { accent1: "#1D4ED8", dk2: "#1D4ED8" }])(
  "a theme with a single colour only replaces the main one: %j",
  async (colors) => {
    const now = await restyledFills(
      ["C00000", "C00000", "4A6B2A", "C9A227"],
      { name: "One", colors },
      { onOnePage: true },
    );
    expect(now).toEqual(["#1D4ED8", "#1D4ED8", "#4A6B2A", "#C9A227"]);
  },
);

test.each([
  ["a green deck becomes blue in a blue theme, though that has a teal accent", ["146E5A"], [185, 235]],
  ["a navy deck stays blue in a blue theme", ["131D33", "C9D4E8"], [190, 230]],
  ["no fill gets the theme's colour of visited links", ["C00018", "2F5597", "E2A03F"], [170, 235]],
])("%s", async (_, fills, [from = 0, to = 0]) => {
  const colors = {
    ...{ dk1: "#0B132B", lt1: "#F8FAFC", dk2: "#1C2541", lt2: "#E2E8F0", hlink: "#2563EB", folHlink: "#7C3AED" },
    ...{ accent1: "#0EA5E9", accent2: "#2563EB", accent3: "#06B6D4", accent4: "#14B8A6", accent5: "#60A5FA" },
  };
  const hues = (await restyledFills(fills, { name: "Blue", colors }, { onOnePage: true })).map(hueOf);
  expect(hues.filter((hue) => hue < from || hue > to)).toEqual([]);
});

test("a dark deck stays dark in a new theme, also if its old theme defines lt1 as a dark colour", async () => {
  const masters = themed({ lt1: "202124", dk1: "FFFFFF" });
  const [paper, ink] = await restyledFills(["bg1", "tx1"], blue, { masters });
  expect([light(paper) < 0.03, ink]).toEqual([true, "#FFFFFF"]);
  const { reopened } = await editDeck({ masters }, (opened) => remapDeckColors(opened, blue));
  expect(partOf(reopened, "ppt/slideMasters/slideMaster1.xml")).toContain('<p:clrMap bg1="dk1" tx1="lt1"');
});

test.each([
  ["a deck's dark main colour", "002B5C", "E87722", {}],
  ["a deck's main colour that isn't the first accent", "FF99CC", "accent1", { accent1: "BBE0E3" }],
])("%s becomes the brand's first accent, and the other colour the second", async (_, usual, rare, old) => {
  const brand = { name: "Brand", colors: { accent1: "#00694E", accent2: "#F28C28" } };
  const fills = [rare, ...Array<string>(4).fill(usual)];
  const [other, main] = await restyledFills(fills, brand, { masters: themed(old), onOnePage: true });
  expect([hueOf(main!), hueOf(other!)].map((hue) => Math.round(hue / 15))).toEqual([11, 2]);
});

test.each([
  [
    "the second colour is exactly as given, and a dark cover goes with the main colour that it resembles most",
    { accent1: "007A87", accent2: "E07A5F", accent5: "3D5A80", dk2: "0B3C49" },
    ["accent2", "E07A5F", "0B3C49", "3D5A80", "007A87", "007A87"],
    ["accent2", "accent2", "accent1"],
  ],
  [
    "muted dark title bars become a darker step of the main colour, though a small shape has a similar colour",
    {},
    ["2A7F9E", "2C3E50", "2C3E50", "1ABC9C", "1ABC9C", "1ABC9C"],
    ["accent2", "accent1", "accent1", "accent1"],
  ],
])("a hospital's colours: %s", async (_, old, fills, expected) => {
  const brand = { accent1: "#003F7D", accent2: "#00A3AD" };
  const now = await restyledFills(
    fills,
    { name: "Hospital", colors: brand },
    { masters: themed(old), onOnePage: true },
  );
  for (const [at, slot] of expected.entries()) {
    const given = brand[slot as keyof typeof brand];
    if (slot === "accent2") expect(now[at]).toBe(given);
    else expect([hueOf(now[at]!), light(now[at]) <= light(given)]).toEqual([expect.closeTo(hueOf(given), -1), true]);
  }
});

test("cards on dark pages keep the colour of the pages under a theme that only has new accents", async () => {
  const masters = themed({ lt1: "0E1A33", dk1: "FFFFFF", lt2: "16264A", accent1: "27C2A0", accent2: "4F8DF7" });
  const brand = { name: "Gold", colors: { accent1: "#C8102E", accent2: "#F2A900" } };
  const now = await restyledFills(["bg2", "16264A", "accent1", "accent2"], brand, { masters, onOnePage: true });
  expect(now).toEqual(["#16264A", "#16264A", "#C8102E", "#F2A900"]);
});

test("the text in a diagram is readable on the colours of a new theme", async () => {
  const drawing = "ppt/diagrams/drawing1.xml";
  const { reopened } = await editDeck({ slides: [shapeXml({})] }, (opened) => {
    const body = `<dsp:txBody><a:p><a:r><a:rPr>${solidFillXml("000000")}</a:rPr><a:t>Ask</a:t></a:r></a:p></dsp:txBody>`;
    const shape = `<dsp:sp><dsp:spPr><a:solidFill><a:schemeClr val="accent1"/></a:solidFill></dsp:spPr>${body}</dsp:sp>`;
    opened.archive.writeText(drawing, `<dsp:drawing xmlns:dsp="d" xmlns:a="a">${shape}</dsp:drawing>`);
    addContentTypeOverride(opened.archive, drawing, "application/vnd.ms-office.drawingml.diagramDrawing+xml");
    relate(opened.archive, "ppt/slides/slide1.xml", "diagramDrawing", drawing);
    remapDeckColors(opened, { name: "Dark", colors: { accent1: "#1A237E" } });
  });
  expect(partOf(reopened, drawing)).toContain('<a:rPr><a:solidFill><a:schemeClr val="lt1"/>');
});

test("a chart with its own theme gets the deck's new colours", async () => {
  const [chart, override] = ["ppt/charts/chart1.xml", "ppt/theme/themeOverride1.xml"];
  const { reopened } = await editDeck({ slides: [shapeXml({})] }, (opened) => {
    opened.archive.writeText(chart, `<c:spPr xmlns:c="c" xmlns:a="a">${solidFillXml("7030A0")}</c:spPr>`);
    opened.archive.writeText(
      override,
      '<a:themeOverride xmlns:a="a"><a:clrScheme name="Old"><a:accent1><a:srgbClr val="7030A0"/></a:accent1></a:clrScheme></a:themeOverride>',
    );
    const kinds = { [chart]: "drawingml.chart", [override]: "themeOverride" };
    for (const [path, kind] of Object.entries(kinds))
      addContentTypeOverride(opened.archive, path, `application/vnd.openxmlformats-officedocument.${kind}+xml`);
    relate(opened.archive, "ppt/slides/slide1.xml", "chart", chart);
    relate(opened.archive, chart, "themeOverride", override);
    remapDeckColors(opened, blue);
    applyThemeToArchive(opened, blue);
  });
  expect(parseTheme(partOf(reopened, override)).colors?.accent1).toBe(BLUES.accent1);
  expect(partOf(reopened, chart)).toContain('<a:schemeClr val="accent1"/>');
});

const themed = (colors: object) => [{ theme: themeXml({ ...colors }) }];

test("a table with a built-in style still has the same colour as the shapes after a change of theme", async () => {
  const styled = `<a:tblPr firstRow="1"><a:tableStyleId>{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}</a:tableStyleId></a:tblPr>`;
  const table = tableXml([["Year"], ["2025"]]).replace("<a:tblPr/>", styled);
  const slides = [shapeXml({ properties: solidFillXml("1F3A68") }) + table];
  const spec = { name: "Sky", colors: { ...colors, accent1: "#0EA5E9", accent2: "#2563EB" } };
  const { reopened } = await editDeck({ slides, masters: [{ theme: themeXml({ accent1: "1F3A68" }) }] }, (opened) => {
    remapDeckColors(opened, spec);
    applyThemeToArchive(opened, spec);
  });
  const [bar, now] = reopened.deck.slides[0]!.elements;
  expect(now).toMatchObject({ rows: [[{ fill: "fill" in bar! && bar.fill }], [{}]] });
});

test("shapes of one colour on slides, layouts and masters still have one colour in a new theme", async () => {
  const bar = shapeXml({ properties: solidFillXml("8A1C1C") });
  const masters = [{ theme: themeXml({ accent1: "8A1C1C" }), shapes: bar }];
  const { reopened } = await editDeck(
    { slides: [bar], layouts: [{ shapes: bar }, { shapes: bar }], masters },
    (opened) => remapDeckColors(opened, theme),
  );
  const parts = [
    "slides/slide1",
    "slideLayouts/slideLayout1",
    "slideLayouts/slideLayout2",
    "slideMasters/slideMaster1",
  ];
  const fills = parts.map(
    (part) => captures(partOf(reopened, `ppt/${part}.xml`), /(<a:solidFill>.*?<\/a:solidFill>)/g)[0],
  );
  expect(new Set(fills).size).toBe(1);
  expect(fills[0]).toContain('"accent');
});

test.each([
  ['<a:scrgbClr r="0" g="0" b="0"><a:alpha val="50000"/></a:scrgbClr>', "tx1"],
  ['<a:prstClr val="red"/>', "accent1"],
])("a colour that is written as %s is replaced, too", async (color, after) => {
  const slides = [shapeXml({ properties: `<a:solidFill>${color}</a:solidFill>` })];
  const { reopened } = await editDeck({ slides }, (opened) => remapDeckColors(opened, theme));
  expect(captures(partOf(reopened, "ppt/slides/slide1.xml"), /Clr val="(\w+)"/g)).toEqual([after]);
});

test("a shape in the colour of its page's background still has that colour in a new theme", async () => {
  const ground = '<p:bg><p:bgPr><a:solidFill><a:schemeClr val="bg2"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>';
  const slides = [{ shapes: [shapeXml({ properties: solidFillXml("FFFFFF") })], background: ground }];
  const { reopened } = await editDeck({ slides, masters: themed({ lt2: "FFFFFF" }) }, (opened) => {
    remapDeckColors(opened, theme);
    applyThemeToArchive(opened, theme);
  });
  const [slide] = reopened.deck.slides;
  expect(slide?.elements).toMatchObject([{ fill: slide?.background }]);
  expect(slide?.background).toMatchObject({ color: theme.colors.lt1 });
});

test("texts that name the old theme's fonts get the new ones, and other fonts stay", async () => {
  const run = (typeface: string) =>
    `<a:r><a:rPr><a:latin typeface="${typeface}" panose="02"/></a:rPr><a:t>x</a:t></a:r>`;
  const paragraphs = `<a:p>${run("Calibri")}${run("Georgia")}</a:p>`;
  const slides = [shapeXml({ paragraphs }) + shapeXml({ paragraphs, placeholder: 'type="title"' })];
  const fonts = { majorFont: "Calibri", minorFont: "Calibri" };
  const { reopened } = await editDeck({ slides }, (opened) => {
    applyThemeToArchive(opened, { name: "old", colors: {}, ...fonts });
    linkThemeFonts(opened, theme);
  });
  expect(captures(partOf(reopened, "ppt/slides/slide1.xml"), /latin (.*?)\/>/g)).toEqual([
    'typeface="+mn-lt"',
    'typeface="Georgia" panose="02"',
    'typeface="+mj-lt"',
    'typeface="Georgia" panose="02"',
  ]);
});

test("a new theme font with Chinese characters is also used for Chinese text that names the old font", async () => {
  const rPr = '<a:rPr><a:ea typeface="SimSun" charset="-122"/></a:rPr>';
  const slides = [shapeXml({ paragraphs: `<a:p><a:r>${rPr}<a:t>标题</a:t></a:r></a:p>`, placeholder: 'type="title"' })];
  const fontsOf = (majorFont: string) => ({ name: "x", colors: {}, majorFont });
  const { reopened } = await editDeck({ slides }, (opened) => {
    for (const font of ["SimSun", "黑体", "Georgia"]) {
      linkThemeFonts(opened, fontsOf(font));
      applyThemeToArchive(opened, fontsOf(font));
    }
  });
  expect(captures(partOf(reopened, "ppt/slides/slide1.xml"), /<a:ea (.*?)\/>/g)).toEqual(['typeface="+mj-ea"']);
  expect(parseTheme(partOf(reopened, "ppt/theme/theme1.xml"))).toMatchObject({
    majorFont: "Georgia",
    majorEaFont: "黑体",
  });
});

test("the most frequent fonts of titles and body text become the theme's, but not those of code or a logo", async () => {
  const run = (text: string, latin: string, ea = latin) =>
    `<a:p><a:r><a:rPr><a:latin typeface="${latin}"/><a:ea typeface="${ea}"/></a:rPr><a:t>${text}</a:t></a:r></a:p>`;
  const code = ["let a", "let b", "let c"].map((text) => run(text, "Consolas")).join("");
  const page = (name: string) =>
    shapeXml({ paragraphs: run(`${name} title`, "SimHei", "宋体"), placeholder: 'type="title"' }) +
    shapeXml({
      paragraphs: run(`${name} heading`, "SimHei") + run(name, "Verdana", "楷体") + run(`${name}2`, "Verdana"),
    }) +
    shapeXml({ paragraphs: code + run("Halden", "Pacifico") });
  const fontsAfter = async (fonts: object) => {
    const { reopened } = await editDeck({ slides: [page("A"), page("B")] }, (opened) =>
      linkThemeFonts(opened, { name: "x", colors: {}, ...fonts }),
    );
    return captures(partOf(reopened, "ppt/slides/slide2.xml"), /(?:latin|ea) typeface="(.*?)"/g).join(" ");
  };
  const others = `${"Consolas ".repeat(6)}Pacifico Pacifico`;
  expect(await fontsAfter({ majorFont: "黑体", minorFont: "微软雅黑" })).toBe(
    `+mj-lt +mj-ea +mj-lt +mj-ea +mn-lt +mn-ea +mn-lt +mn-ea ${others}`,
  );
  expect(await fontsAfter({ minorFont: "Georgia" })).toBe(
    `SimHei 宋体 SimHei SimHei +mn-lt 楷体 +mn-lt Verdana ${others}`,
  );
});

test("the default text colour of the presentation is replaced, too", async () => {
  const { result, reopened } = await editDeck({ slides: [shapeXml({ text: "Card" })] }, (opened) => {
    const defaults = `<p:defaultTextStyle><a:lvl1pPr><a:defRPr>${solidFillXml("FFFF66")}</a:defRPr></a:lvl1pPr></p:defaultTextStyle>`;
    const guide = '<p:extLst><a:srgbClr val="FFFF66"/></p:extLst>';
    const xml = partOf(opened, "ppt/presentation.xml").replace(/<p:defaultTextStyle.*<\/p:defaultTextStyle>/s, "");
    opened.archive.writeText("ppt/presentation.xml", xml.replace("</p:presentation>", `${defaults}${guide}$&`));
    return remapDeckColors(opened, theme);
  });
  const xml = partOf(reopened, "ppt/presentation.xml");
  expect(captures(xml, /Clr val="(\w+)"/g)).toEqual([expect.stringContaining("accent"), "FFFF66"]);
  expect(result).toBe(1);
});

test("the colours of a diagram's data are replaced, too", async () => {
  const path = "ppt/diagrams/data1.xml";
  const { reopened } = await editDeck({ slides: [shapeXml({})] }, (opened) => {
    opened.archive.writeText(path, `<a:pt xmlns:a="a">${solidFillXml("B35488")}</a:pt>`);
    addContentTypeOverride(
      opened.archive,
      path,
      "application/vnd.openxmlformats-officedocument.drawingml.diagramData+xml",
    );
    relate(opened.archive, "ppt/slides/slide1.xml", "diagramData", path);
    remapDeckColors(opened, theme);
  });
  expect(partOf(reopened, path)).toContain('<a:schemeClr val="accent');
});

const colored = (...colors: string[]) => colors.map((color) => solidFillXml(color)).join("");
const rows = (...cells: string[]) => cells.map((cell) => `<a:tr>${cell}</a:tr>`).join("");
const words = (color: string) => `<a:r><a:rPr>${solidFillXml(color)}</a:rPr><a:t>x</a:t></a:r>`;
const dot = (color: string, size: number) => shapeXml({ box: [0, 0, size, size], properties: solidFillXml(color) });

test.each([
  [
    "a table's ratings",
    `<a:tbl>${rows(colored("7030A0"), colored("FF0000", "FFFF00"), colored("00B050"))}</a:tbl>`,
    "FF0000 FFFF00 00B050",
  ],
  ["a table with one red word", `<a:tbl>${rows(colored("00B050"), colored("FF0000"))}</a:tbl>`, ""],
  [
    "red words in another text",
    shapeXml({ paragraphs: `<a:p>${words("FF0000")}${words("333333")}</a:p>` }),
    "FF0000 333333",
  ],
  ["all of a text in red", shapeXml({ paragraphs: `<a:p>${words("FF0000")}</a:p>` }), ""],
  ["status lights", dot("FF0000", 200_000) + dot("00B050", 200_000), "FF0000 00B050"],
  [
    "dos and don'ts, with the fills below their headings",
    dot("3C8D5A", 2e6) + dot("D64545", 2e6) + dot("E9F4ED", 3e6) + dot("FBEAEA", 3e6) + dot("7030A0", 1e6),
    "3C8D5A D64545 E9F4ED FBEAEA",
  ],
  [
    "not of status lights in the main colours of the page",
    dot("FF0000", 200_000) +
      dot("00B050", 200_000) +
      [1, 2].map(() => dot("FF0000", 2e6) + dot("00B050", 2e6)).join(""),
    "00B050 00B050 00B050",
  ],
])("a new theme keeps colours that have a meaning: %s", async (_, xml, kept) => {
  const { reopened } = await editDeck({ slides: [xml] }, (opened) => remapDeckColors(opened, blue));
  expect(captures(partOf(reopened, "ppt/slides/slide1.xml"), /srgbClr val="(\w+)"/g).join(" ")).toBe(kept);
});

describe("template families", () => {
  const offset = { x: 0, y: 0, cx: 900, cy: 500 };
  const slot = { name: 'The "title"', type: "title", idx: "0", offset };
  const cover = { name: "Cover", elements: [{ kind: "rect", offset, fillColor: "#112233" }], slots: [slot] };
  const family: TemplateFamilySpec = { name: "Sea", theme, layouts: [cover, { name: "Bare", slots: [] }] };

  test("a new template family is added beside the old one, and slides can use it", async () => {
    const presentation = { rels: [{ id: "rId9", type: "theme", target: "theme/theme1.xml" }] };
    const { result, reopened } = await editDeck({ presentation }, (opened) => {
      const created = createTemplateFamily(opened, family);
      prepareInsertSlideWithLayout(opened.archive, opened.deck, 0, created.layouts[0]?.path ?? "");
      return created;
    });
    expect(result).toMatchObject({
      masterPath: "ppt/slideMasters/slideMaster2.xml",
      themePath: "ppt/theme/theme2.xml",
      layouts: [{ relationshipId: "rId2", slots: [{ type: "title", idx: "0" }] }, { relationshipId: "rId3" }],
    });
    expect(partOf(reopened, "ppt/presentation.xml")).toContain('<p:sldMasterId id="2147483650" r:id="rId3"/>');
    expect(captures(partOf(reopened, result.masterPath), /sldLayoutId id="(\d+)"/g)).toEqual([
      "2147483651",
      "2147483652",
    ]);
    expect(listSlideLayouts(reopened.archive)[1]).toMatchObject({ name: "Cover", layoutType: "custom" });
    expect(partOf(reopened, "ppt/slideLayouts/slideLayout2.xml")).not.toMatch(/txBox|type="custom"/);
    expect(slideAt(reopened, 1)).toMatchObject({
      masterPath: result.masterPath,
      elements: [{ placeholder: "title" }],
      decorations: [{ fill: { color: "#112233" } }],
    });
  });

  test.each<[Partial<TemplateFamilySpec>, string]>([
    [{ layouts: [] }, "1–100 layouts"],
    [{ layouts: Array(101).fill(cover) }, "1–100 layouts"],
    [{ theme: { name: "n", colors: { dk1: "000000" } } }, "Theme colors"],
    [{ elements: Array(501).fill({}) }, "bounded array"],
    [{ elements: [{ kind: "round-rect", offset }] }, "native kind"],
    [{ elements: [{ kind: "freeform", offset }] }, "A freeform requires"],
    [{ elements: [{ kind: "rect", offset, fillColor: "red" }] }, "Invalid color"],
    [{ layouts: [{ name: "", slots: [] }] }, "A layout requires"],
    [{ layouts: [{ name: "n", slots: [slot, { ...slot, idx: "00" }] }] }, "Slots require"],
    [{ layouts: [{ name: "n", slots: [{ ...slot, offset: { ...offset, cx: 0 } }] }] }, "Slots require"],
  ])("an invalid template family is refused and writes nothing (%#)", async (change, message) => {
    const { original, saved } = await editDeck({}, (opened) =>
      expect(() => createTemplateFamily(opened, { ...family, ...change })).toThrow(message),
    );
    expect(comparePackages(original, saved)).toEqual(NO_DIFFERENCE);
  });
});
