import { describe, expect, test } from "vitest";
import { chromaOf, contrastRatio, luminance, parseTheme } from "../../../../ooxml/drawing/portable.ts";
import { addContentTypeOverride } from "../../../../ooxml/index.ts";
import {
  comparePackages,
  editDeck,
  NO_DIFFERENCE,
  shapeXml,
  slideAt,
  solidFillXml,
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
} from "../../index.ts";
import { captures, partOf } from "../deck.fixture.ts";

const colors = { accent1: "#0F3C78", accent2: "#2A6F97", lt1: "#F8FAFC", dk1: "#0f172a" };
const theme = { name: "Sea & $&", colors, majorFont: "Georgia" };

test("every theme takes the colours and fonts given, once", async () => {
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

test.each([
  ["FF0000 ff0000 FF0000 FFC000 FFC000 808080 C00000", colors, "1C71E3 1C71E3 1C71E3 3793C8 3793C8 FFFFFF 1555AB", 4],
  ["FFD000 FF8000 FF0000", colors, "3793C8 1C71E3 1C71E3", 3],
  ["0000FF 00FF00 FF0000", colors, "1C71E3 3793C8 1C71E3", 3],
  ["FF0000 333333 FFFFFF", {}, "FF0000 000000 FFFFFF", 1],
  // A panel on a white page keeps a different colour.
  ["EEF3FB FFFFFF", { lt1: "FAFAFA", lt2: "E8EEF5" }, "E8EEF5 FAFAFA", 2],
])("explicit colours %s move to the palette", async (before, palette, after, count) => {
  const slides = before.split(" ").map((color) => shapeXml({ properties: solidFillXml(color) }));
  const masters = [{ theme: themeXml({ dk1: "0A0A0A", lt1: "FDFDFD", accent4: "112233" }) }];
  const spec = { name: "n", colors: palette };
  const { result, reopened } = await editDeck({ slides, masters }, (opened) => remapDeckColors(opened, spec));
  const xml = reopened.deck.slides.map(({ originalXml }) => originalXml).join("");
  expect([captures(xml, /srgbClr val="(\w+)"/g).join(" "), result]).toEqual([after, count]);
});

test("colours that are the theme's own, or its tints, go with it", async () => {
  const slides = ["ED7D31", "8FAADC", "FF0000"].map((color) => shapeXml({ properties: solidFillXml(color) }));
  const { result, reopened } = await editDeck({ slides }, (opened) => {
    const remapped = remapDeckColors(opened, theme);
    applyThemeToArchive(opened, theme);
    return remapped;
  });
  const fills = reopened.deck.slides.map(({ elements: [shape] }) => shape && "fill" in shape && shape.fill);
  expect(fills).toMatchObject([{ color: "#2A6F97" }, { color: "#3782E6" }, { color: "#1C71E3" }]);
  expect(result).toBe(3);
});

const themed = (colors: object) => [{ theme: themeXml({ ...colors }) }];

test.each([
  ["a shade of an accent", "F6BE98", {}, "accent2"],
  ["a grey that an accent has, too", "A5A5A5", {}, "FFFFFF"],
  ["a colour that the dark one shares with an accent", "ED7D31", { dk2: "ED7D31" }, "accent2"],
])("%s keeps its part under a new theme", async (_, color, changed, after) => {
  const slides = [shapeXml({ properties: solidFillXml(color) })];
  const { reopened } = await editDeck({ slides, masters: themed(changed) }, (opened) => remapDeckColors(opened, theme));
  expect(captures(partOf(reopened, "ppt/slides/slide1.xml"), /Clr val="(\w+)"/g)).toEqual([after]);
});

test("what has one colour on pages and in their template has one under a new theme", async () => {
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
    (part) => captures(partOf(reopened, `ppt/${part}.xml`), /<a:solidFill><a:\w+ val="(\w+)"/g)[0],
  );
  expect(fills).toEqual(parts.map(() => "accent1"));
});

test.each([
  ['<a:scrgbClr r="0" g="0" b="0"><a:alpha val="50000"/></a:scrgbClr>', "tx1"],
  ['<a:prstClr val="red"/>', "1C71E3"],
])("a colour spelled %s moves to the palette too", async (color, after) => {
  const slides = [shapeXml({ properties: `<a:solidFill>${color}</a:solidFill>` })];
  const { reopened } = await editDeck({ slides }, (opened) => remapDeckColors(opened, theme));
  expect(captures(partOf(reopened, "ppt/slides/slide1.xml"), /Clr val="(\w+)"/g)).toEqual([after]);
});

test("greys stay grey and as light, and white words can still be read on what was dark", async () => {
  const fills = ["404040", "7F7F7F", "C00000", "A61C1C", "FFC000", "FF99CC"].map((color) =>
    shapeXml({ properties: solidFillXml(color) }),
  );
  const sky = { name: "Sky", colors: { dk1: "#102A43", lt1: "#F8FAFC", accent1: "#0EA5E9", accent2: "#60A5FA" } };
  const { reopened } = await editDeck({ slides: fills, masters: themed({ accent1: "C00000" }) }, (opened) => {
    remapDeckColors(opened, sky);
    applyThemeToArchive(opened, sky);
  });
  const colors = reopened.deck.slides.map(({ elements: [shape] }) =>
    shape && "fill" in shape && shape.fill?.type === "solid" ? shape.fill.color : "",
  );
  const [dark, mid, ...accents] = colors.map((color) => ({
    chroma: chromaOf(color),
    onWhite: contrastRatio("#FFFFFF", luminance(color) ?? 1),
  }));
  expect([dark!.chroma < 40, mid!.chroma < 40, dark!.onWhite > 9, mid!.onWhite > 3.9]).toEqual([
    true,
    true,
    true,
    true,
  ]);
  expect(accents.map(({ onWhite }) => onWhite >= 4.5)).toEqual([true, true, false, false]);
  expect(accents.at(-1)!.onWhite).toBeGreaterThan(1.8);
});

test("what vanishes on a page of the second ground's colour still does", async () => {
  const ground = '<p:bg><p:bgPr><a:solidFill><a:schemeClr val="bg2"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>';
  const slides = [{ shapes: [shapeXml({ properties: solidFillXml("FFFFFF") })], background: ground }];
  const { reopened } = await editDeck({ slides, masters: themed({ lt2: "FFFFFF" }) }, (opened) =>
    remapDeckColors(opened, theme),
  );
  expect(captures(partOf(reopened, "ppt/slides/slide1.xml"), /Clr val="(\w+)"/g)).toEqual(["bg1", "bg1"]);
});

test("typefaces that are the old theme's go with it, and others stay", async () => {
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

test("text in drawn shapes that names no colour moves to the palette, too", async () => {
  const { result, reopened } = await editDeck({ slides: [shapeXml({ text: "Card" })] }, (opened) => {
    const defaults = `<p:defaultTextStyle><a:lvl1pPr><a:defRPr>${solidFillXml("FFFF66")}</a:defRPr></a:lvl1pPr></p:defaultTextStyle>`;
    const guide = '<p:extLst><a:srgbClr val="FFFF66"/></p:extLst>';
    const xml = partOf(opened, "ppt/presentation.xml").replace(/<p:defaultTextStyle.*<\/p:defaultTextStyle>/s, "");
    opened.archive.writeText("ppt/presentation.xml", xml.replace("</p:presentation>", `${defaults}${guide}$&`));
    return remapDeckColors(opened, theme);
  });
  expect(captures(partOf(reopened, "ppt/presentation.xml"), /srgbClr val="(\w+)"/g)).toEqual(["77AAEE", "FFFF66"]);
  expect(result).toBe(1);
});

test("a diagram's grounds move to the palette as bright as they were, and its stressed words stay", async () => {
  const path = "ppt/diagrams/data1.xml";
  const word = (color: string) => `<a:r><a:rPr lang="en">${solidFillXml(color)}</a:rPr><a:t>x</a:t></a:r>`;
  const { reopened } = await editDeck({ slides: [shapeXml({})] }, (opened) => {
    opened.archive.writeText(
      path,
      `<a:pt xmlns:a="a">${solidFillXml("B3A4C8")}${word("FF0000")}${word("333333")}</a:pt>`,
    );
    addContentTypeOverride(
      opened.archive,
      path,
      "application/vnd.openxmlformats-officedocument.drawingml.diagramData+xml",
    );
    relate(opened.archive, "ppt/slides/slide1.xml", "diagramData", path);
    remapDeckColors(opened, theme);
  });
  const [ground = "", ...words] = captures(partOf(reopened, path), /srgbClr val="(\w+)"/g);
  expect(words).toEqual(["FF0000", "0F172A"]);
  expect(ground).not.toBe("B3A4C8");
  expect(luminance(ground)).toBeCloseTo(luminance("B3A4C8") ?? 0, 1);
});

const colored = (...colors: string[]) => colors.map((color) => solidFillXml(color)).join("");
const rows = (...cells: string[]) => cells.map((cell) => `<a:tr>${cell}</a:tr>`).join("");
const dot = (color: string, size: number) => shapeXml({ box: [0, 0, size, size], properties: solidFillXml(color) });
const ser = (xml: string) => `<c:ser>${xml}</c:ser>`;
const BY_THEME = '<a:schemeClr val="accent1"/>';

test.each([
  [
    "a table's ratings",
    `<a:tbl>${rows(colored("00B050"), colored("FF0000", "FFFF00"), colored("00B050"))}</a:tbl>`,
    "144E9C FF0000 FFFF00 00B050",
  ],
  ["a table with one red word", `<a:tbl>${rows(colored("00B050"), colored("FF0000"))}</a:tbl>`, "144E9C 3793C8"],
  ["status lights", dot("FF0000", 200_000) + dot("00B050", 200_000), "FF0000 00B050"],
  ["large shapes", dot("FF0000", 2_000_000) + dot("00B050", 2_000_000), "3793C8 144E9C"],
  ["the one series that stands out", ser(BY_THEME) + ser(colored("FF0000")), "FF0000"],
  [
    "a series in the colour that the deck has all over",
    ser(BY_THEME) + ser(colored("FF0000")) + dot("FF0000", 2_000_000),
    "1C71E3 1C71E3",
  ],
  [
    "series that would look alike",
    ser(colored("FF0000")) + ser(colored("FF00FF")) + ser(colored("0000FF")),
    "3793C8 1C71E3 0F3C78",
  ],
])("under a new theme, %s can still be read", async (_, xml, after) => {
  const { reopened } = await editDeck({ slides: [xml] }, (opened) => remapDeckColors(opened, theme));
  expect(captures(partOf(reopened, "ppt/slides/slide1.xml"), /srgbClr val="(\w+)"/g).join(" ")).toBe(after);
});

test("the pale one of two series, chosen by eye, goes with the other", async () => {
  const path = "ppt/charts/chart1.xml";
  const masters = themed({ accent1: "8B1E3F" });
  const { reopened } = await editDeck({ slides: [shapeXml({})], masters }, (opened) => {
    const series = ["C9A2AF", "8B1E3F"].map((color) => ser(solidFillXml(color))).join("");
    opened.archive.writeText(path, `<c:chartSpace xmlns:c="c" xmlns:a="a">${series}</c:chartSpace>`);
    addContentTypeOverride(opened.archive, path, "application/vnd.openxmlformats-officedocument.drawingml.chart+xml");
    relate(opened.archive, "ppt/slides/slide1.xml", "chart", path);
    remapDeckColors(opened, theme);
  });
  expect(captures(partOf(reopened, path), /Clr val="(\w+)"/g)).toEqual(["accent1", "accent1"]);
});

describe("template families", () => {
  const offset = { x: 0, y: 0, cx: 900, cy: 500 };
  const slot = { name: 'The "title"', type: "title", idx: "0", offset };
  const cover = { name: "Cover", elements: [{ kind: "rect", offset, fillColor: "#112233" }], slots: [slot] };
  const family: TemplateFamilySpec = { name: "Sea", theme, layouts: [cover, { name: "Bare", slots: [] }] };

  test("a new family stands beside the old one and takes slides", async () => {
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
  ])("fault %# is refused with nothing written", async (change, message) => {
    const { original, saved } = await editDeck({}, (opened) =>
      expect(() => createTemplateFamily(opened, { ...family, ...change })).toThrow(message),
    );
    expect(comparePackages(original, saved)).toEqual(NO_DIFFERENCE);
  });
});

test("a template's small print stays as grey as it was, and its bars take the new theme", async () => {
  const paragraphs = `<a:p><a:r><a:rPr sz="900">${solidFillXml("999999")}</a:rPr><a:t>Internal</a:t></a:r></a:p>`;
  const layouts = [{ shapes: shapeXml({ paragraphs, properties: solidFillXml("999999") }) }];
  const { reopened } = await editDeck({ layouts }, (opened) => remapDeckColors(opened, theme));
  const [bar, words] = captures(partOf(reopened, "ppt/slideLayouts/slideLayout1.xml"), /srgbClr val="(\w+)"/g);
  expect([bar === "999999", words]).toEqual([false, "999999"]);
});
