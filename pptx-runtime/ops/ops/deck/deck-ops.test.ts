import { describe, expect, it } from "vitest";
import { colorDistance, contrastRatio, hslOf, luminance, parseTheme } from "../../../../ooxml/drawing/portable.ts";
import { mapValues } from "../../../../shared/index.ts";
import {
  copySlide,
  encodePng,
  getSections,
  type OpenedPptx,
  openPptx,
  type SlideElement,
  slideDurableId,
  type TextBodyModel,
} from "../../../file/index.ts";
import {
  buildDeck,
  COLOR_MAP,
  editDeck,
  groupXml,
  pictureXml,
  shapeXml,
  solidFillXml,
  tableXml,
  themeXml,
} from "../../../testing/index.ts";
import { applyOps, batchRefusal } from "../../testing/apply-ops.ts";

const red = { box: [100, 100, 200, 200], properties: solidFillXml("C00000") } as const;
const DECK = { slides: ["a A", "a", "b"].map((text, index) => shapeXml({ id: index + 2, text, ...red })) };

const DARK_MAP = COLOR_MAP.replace(
  'bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2"',
  'bg1="dk1" tx1="lt1" bg2="dk2" tx2="lt2"',
);

it("keeps a ring's slices distinguishable, and its numbers and legend readable, on dark pages and on light ones again", async () => {
  const ring = {
    ...{ op: "addChart", target: { slide: 0 }, kind: "doughnut", categories: ["A", "B", "C"] },
    series: [{ name: "S", values: [5, 3, 2] }],
    offset: { x: 0, y: 0, cx: 5000000, cy: 3000000 },
  };
  const masters = [{ theme: themeXml({ accent1: "003F7D", dk2: "003F7D" }) }];
  const { saved } = await applyOps({ ...DECK, masters }, ring);
  const fill = (name: string, modifiers = "") =>
    `<a:solidFill><a:schemeClr val="${name}">${modifiers}</a:schemeClr></a:solidFill>`;
  const darker = '<a:lumMod val="70000"/>';
  const slices = [
    fill("accent1"),
    fill("accent1", darker),
    fill("tx2", '<a:lumMod val="60000"/><a:lumOff val="40000"/>'),
  ];
  const points = slices.map((look, at) => `<c:dPt><c:idx val="${at}"/><c:spPr>${look}</c:spPr></c:dPt>`).join("");
  const white = `<c:txPr><a:bodyPr/><a:p><a:pPr><a:defRPr>${solidFillXml("FFFFFF")}</a:defRPr></a:pPr></a:p></c:txPr>`;
  const { saved: deck } = await editDeck(saved, ({ archive }) => {
    const path = "ppt/charts/chart1.xml";
    const xml = (archive.readText(path) ?? "")
      .replace("<c:cat>", `${points}<c:dLbls>${white}<c:showVal val="1"/></c:dLbls>$&`)
      .replace(`<a:defRPr sz="1400">`, `$&${fill("accent1", darker)}`);
    archive.writeText(path, xml);
  });
  const looks = ({ deck: { slides } }: OpenedPptx) => {
    const drawn = slides[0]?.elements.find(({ type }) => type === "chart");
    const {
      series: [ringed] = [],
      defaultTextColor = "",
      dataLabelColor,
    } = (drawn?.type === "chart" && drawn.chart) || {};
    return { slices: ringed?.pointColors ?? [], numbers: dataLabelColor, legend: defaultTextColor };
  };
  const turn = (lt1: string, dk1: string) => ({ op: "applyTheme", name: "x", turnsPages: true, colors: { lt1, dk1 } });
  const [dark, light] = [turn("#101820", "#FFFFFF"), turn("#FFFFFF", "#000000")];

  const night = looks((await applyOps(deck, dark)).reopened);
  const [one = "", two = "", three = ""] = night.slices;
  expect(Math.min(colorDistance(one, two), colorDistance(two, three), colorDistance(one, three))).toBeGreaterThan(35);
  expect([one, two, three].map((color) => Math.round(hslOf(color ?? "")[0] * 36))).toEqual([21, 21, 21]);
  expect(night.numbers).toBe("#FFFFFF");
  expect(contrastRatio(night.legend, "#101820")).toBeGreaterThan(4.5);
  expect(looks((await applyOps(deck, dark, light)).reopened)).toEqual(looks(await openPptx(deck)));
});

const texts = ({ deck }: OpenedPptx) =>
  deck.slides.map(({ elements: [shape] }) => shape && "text" in shape && shape.text?.paragraphs[0]?.runs[0]?.text);

it("keeps a chart's line visible on its columns under a theme with similar colours", async () => {
  const chart = {
    op: "addChart",
    target: { slide: 0 },
    kind: "comboBarLine",
    categories: ["A", "B"],
    series: ["Sales", "Share"].map((name) => ({ name, values: [1, 2] })),
    seriesColors: ["#C2410C", "#0369A1"],
    offset: { x: 0, y: 0, cx: 5000000, cy: 3000000 },
  };
  const blues = { accent1: "#1D4ED8", accent2: "#2563EB", accent3: "#3B82F6", accent4: "#60A5FA" };
  const colorsAfter = async (...themes: object[]) => {
    const { reopened } = await applyOps(
      DECK,
      chart,
      ...themes.map((theme) => ({ op: "applyTheme", name: "x", ...theme })),
    );
    const drawn = reopened.deck.slides[0]?.elements.find(({ type }) => type === "chart");
    return drawn?.type === "chart" ? drawn.chart?.series.map(({ color = "" }) => color) : [];
  };
  const [columns = "", line = ""] = (await colorsAfter({ colors: blues })) ?? [];
  expect(colorDistance(columns, line)).toBeGreaterThan(150);
  expect(await colorsAfter({ colors: {}, minorFont: "Georgia" })).toEqual(chart.seriesColors);
});

it("scales every slide to a new page size", async () => {
  const { reopened, result } = await applyOps(DECK, { op: "setSlideSize", cx: 6096000.4, cy: 6858000 });
  expect(result).toMatchObject([{ before: { cx: 12192000 }, after: { cx: 6096000 } }]);
  expect(reopened.deck.slides[2]?.elements[0]?.transform.offset).toEqual({ x: 50, y: 100, cx: 100, cy: 200 });
});

it.each([
  [{}, 3, ["$& $&", "$&", "b"]],
  [{ matchCase: true }, 2, ["$& A", "$&", "b"]],
  [{ firstOnly: true }, 1, ["$& A", "a", "b"]],
  [{ slideIndex: 1 }, 1, ["a A", "$&", "b"]],
  [{ elementId: "e_3" }, 1, ["a A", "$&", "b"]],
])("findReplace with %j", async (fields, count, expected) => {
  const { reopened, result } = await applyOps(DECK, { op: "findReplace", find: "a", replace: "$&", ...fields });
  expect([result[0]?.after, texts(reopened)]).toEqual([{ count }, expected]);
});

it("sets, splits, renames, moves and removes sections", async () => {
  const [x, y] = ["{3F2504E0-4F89-41D3-9A0C-0305E82C3301}", "{3F2504E0-4F89-41D3-9A0C-0305E82C3302}"];
  const { reopened, result } = await applyOps(
    DECK,
    {
      op: "setSections",
      sections: [
        { id: x, name: "One", slideIndices: [0] },
        { id: y, name: "Two", slideIndices: [1, 2] },
      ],
    },
    { op: "addSection", atSlideIndex: 2, name: "Three" },
    { op: "renameSection", id: x, name: "<First>" },
    { op: "moveSection", id: x, dir: "down" },
    { op: "removeSection", id: y },
  );
  expect(reopened.deck.slides.map(slideDurableId)).toEqual(["s_2", "s_1", "s_3"]);
  expect(getSections(reopened)).toMatchObject([
    { name: "<First>", slideIndices: [0, 1] },
    { name: "Three", slideIndices: [2] },
  ]);
  expect(result.at(-1)?.after).toEqual(getSections(reopened));
});

describe("applyTheme", () => {
  const theme = { op: "applyTheme", name: "Sea", colors: { accent1: "0000c0" }, majorFont: "Georgia" };

  it("doesn't lose earlier edits, and later edits don't lose its colours", async () => {
    const replace = (find: string, text: string) => ({ op: "findReplace", find, replace: text });
    const { opened, reopened, result } = await applyOps(DECK, replace("b", "c"), theme, replace("c", "d"));
    expect(result[1]?.after).toEqual({ patched: 1, remapped: 1, backgrounds: 0 });
    expect(texts(reopened)[2]).toBe("d");
    for (const { deck } of [opened, reopened])
      expect(deck.slides[2]?.elements).toMatchObject([{ fill: { color: "#0000C0" } }]);
  });

  describe.each([
    ["its theme", { masters: [{ colorMap: DARK_MAP, theme: themeXml({ dk1: "0F172A" }) }] }, ""],
    [
      "a theme that calls white the dark colour",
      { masters: [{ theme: themeXml({ dk1: "FFFFFF", lt1: "0F172A" }) }] },
      "",
    ],
    ["the background of each page", {}, `<p:bg><p:bgPr>${solidFillXml("0F172A")}<a:effectLst/></p:bgPr></p:bg>`],
  ])("of an agent, in a deck that is dark by %s", (_, deck, background) => {
    const words = (color: string) =>
      `<a:p><a:r><a:rPr lang="en">${solidFillXml(color)}</a:rPr><a:t>Words</a:t></a:r></a:p>`;
    const shapes = [
      shapeXml({ id: 2, box: [0, 0, 900, 900], properties: solidFillXml("1E293B"), paragraphs: words("E2E8F0") }),
      shapeXml({ id: 3, box: [1000, 0, 900, 900], properties: solidFillXml("0E7490"), paragraphs: words("FFFFFF") }),
      shapeXml({ id: 4, box: [2000, 0, 900, 900], properties: solidFillXml("FFFFFF") }),
      pictureXml("rId9", { id: 5, box: [2100, 100, 700, 700] }),
    ];
    const turn = (lt1: string, dk1: string) => ({ ...theme, colors: { lt1, dk1 }, turnsPages: true });
    const looks = ({ deck: { slides } }: OpenedPptx) => {
      const [slide] = slides;
      const isLight = (color = "") => (luminance(color.slice(0, 7)) ?? 0) > 0.4;
      const shown = (slide?.elements ?? []).flatMap((shape) =>
        shape.type === "shape" && shape.fill?.type === "solid"
          ? { fill: isLight(shape.fill.color), text: shape.text && isLight(shape.text.paragraphs[0]?.runs[0]?.color) }
          : [],
      );
      const page = slide?.background?.type === "solid" ? slide.background.color : undefined;
      return { page, shown };
    };
    const accent = { fill: false, text: true };
    const plate = { fill: true };

    it("makes the pages light, and dark again in their own colour", async () => {
      const dark = { ...deck, slides: [{ shapes, background }] };
      const light = await applyOps(dark, turn("#FFFFFF", "#1F2937"));
      expect(looks(light.reopened)).toEqual({ page: "#FFFFFF", shown: [{ fill: true, text: false }, accent, plate] });
      const both = await applyOps(dark, turn("#FFFFFF", "#1F2937"), turn("#101820", "#F8FAFC"));
      expect(looks(both.reopened)).toEqual({ page: "#0F172A", shown: [{ fill: false, text: true }, accent, plate] });
    });
  });

  describe("with the earlier colours again", () => {
    const tint = (share: number) => `<a:lumMod val="${100000 - share}"/><a:lumOff val="${share}"/>`;
    const names = ["accent1", "accent2", "accent3", "accent4", "bg1", "bg2", "tx1", "tx2"];
    const fills = names.flatMap((name) => ["", tint(50000), tint(80000)].map((modifiers) => ({ name, modifiers })));
    const shapes = [...fills, { name: "bg1", modifiers: '<a:lumMod val="95000"/>' }].map(({ name, modifiers }, at) =>
      shapeXml({
        id: at + 2,
        box: [at * 1e5, 0, 9e4, 9e4],
        properties: `<a:solidFill><a:schemeClr val="${name}">${modifiers}</a:schemeClr></a:solidFill>`,
      }),
    );
    const old = {
      ...{ lt1: "#FFFFFF", dk1: "#000000", lt2: "#E7E6E6", dk2: "#44546A" },
      ...{ accent1: "#4472C4", accent2: "#ED7D31", accent3: "#A5A5A5", accent4: "#FFC000" },
    };
    const dark = { lt1: "#14181F", dk1: "#F3F4F6", lt2: "#252B36", dk2: "#DCE3EE" };
    const blues = { accent1: "#1D4ED8", accent2: "#2563EB", accent3: "#3B82F6", accent4: "#60A5FA" };
    const deck = {
      slides: [shapes.join("")],
      masters: [{ theme: themeXml(mapValues(old, (color) => color.slice(1))) }],
    };
    const shown = ({ deck: { slides } }: OpenedPptx) =>
      slides[0]?.elements.map((shape) => ("fill" in shape && shape.fill?.type === "solid" ? shape.fill.color : ""));

    it.each([
      ["dark pages", [dark]],
      ["a company's two colours", [{ accent1: "#FF6600", accent2: "#1F2937" }]],
      ["accents that look alike", [blues]],
      ["the same twice", [blues, blues]],
      ["dark pages in new accents", [dark, { accent1: "#FF6600", accent2: "#1F2937" }]],
    ])("looks as it did before %s", async (_, themes) => {
      const ops = [...themes, old].map((colors) => ({ ...theme, colors, turnsPages: true }));
      const { reopened } = await applyOps(deck, ...ops);
      expect(shown(reopened)).toEqual(shown(await openPptx(await buildDeck(deck))));
    });
  });

  describe("on pages that were light, then dark, and are light again", () => {
    const words = (color: string, text = "Words") =>
      `<a:p><a:r><a:rPr lang="en">${color && `<a:solidFill>${color}</a:solidFill>`}</a:rPr><a:t>${text}</a:t></a:r></a:p>`;
    const rgb = (color: string) => `<a:srgbClr val="${color}"/>`;
    const themed = (name: string, modifiers = "") =>
      modifiers ? `<a:schemeClr val="${name}">${modifiers}</a:schemeClr>` : `<a:schemeClr val="${name}"/>`;
    const pale = '<a:lumMod val="20000"/><a:lumOff val="80000"/>';
    const looks = [
      ["", rgb("1F3864")],
      ["", rgb("FF6600")],
      ["", themed("tx1", '<a:lumMod val="65000"/><a:lumOff val="35000"/>')],
      [rgb("F2F2F2"), rgb("7F7F7F")],
      [rgb("262626"), themed("bg1")],
      [themed("accent1"), rgb("FFFFFF")],
      [themed("accent1", pale), themed("tx1")],
      [themed("bg2"), themed("tx2")],
    ];
    const shapes = looks.map(([fill, text = ""], at) => {
      const properties = fill ? `<a:solidFill>${fill}</a:solidFill>` : "<a:noFill/>";
      return shapeXml({ id: at + 2, box: [at * 1e6, 0, 9e5, 9e5], properties, paragraphs: words(text) });
    });
    const deckWith = (colorMap: string) => ({
      slides: [shapes.join("")],
      masters: [{ colorMap, theme: themeXml({ accent1: "1F4E79", lt2: "EEEEEE", dk2: "595959" }) }],
    });
    const turn = (colors: object) => ({ ...theme, majorFont: undefined, colors, turnsPages: true });
    const [dark, black] = [turn({ lt1: "#0F172A", dk1: "#F8FAFC" }), turn({ lt1: "#000000", dk1: "#FFFFFF" })];
    const company = turn({ accent1: "#00694E", accent2: "#F28C28", dk2: "#003D2E" });
    const shining = turn({ lt1: "#0F1B2D", dk1: "#F2F5F9", lt2: "#1B2A41", accent1: "#4C8DE0", accent2: "#F08C45" });
    const light = turn({ lt1: "#FFFFFF" });
    const colorsOf = ({ archive }: OpenedPptx) => ({
      pages: archive
        .pathsMatching(/^ppt\/slide(?:s|Layouts|Masters)\/[^/]+\.xml$/)
        .map((path) => archive.readText(path)?.replace(/<p:bg>.*?<\/p:bg>/s, "")),
      theme: parseTheme(archive.readText("ppt/theme/theme1.xml") ?? "").colors,
    });

    it.each([
      ["all colours are as they were", [dark], undefined],
      ["also after other dark pages", [dark, black], undefined],
      ["a company's colours that were given before are as given", [company, dark], company],
      ["and so are those that were given meanwhile", [dark, company], company],
      ["accents that came with the dark pages are gone", [shining], undefined],
      ["and the company's have taken their place", [company, shining, black], company],
      ["also if these were given meanwhile", [shining, company], company],
    ])("%s", async (_, ops, lasting) => {
      for (const map of [COLOR_MAP, COLOR_MAP.replace('bg2="lt2" tx2="dk2"', 'bg2="dk2" tx2="lt2"')]) {
        const deck = deckWith(map);
        const expected = lasting ? (await applyOps(deck, lasting)).reopened : await openPptx(buildDeck(deck));
        const { reopened } = await applyOps(deck, ...ops, light);
        expect(colorsOf(reopened)).toEqual(colorsOf(expected));
      }
    });

    it("what only kept texts readable on the dark pages is gone, and what was added there can be read", async () => {
      const deck = { slides: [shapeXml({ id: 2, paragraphs: words(rgb("1F3864")) + words("") })] };
      const correct = { op: "setFont", target: { slide: 0, el: "e_2" }, font: { color: "#FFCC00" }, adapting: true };
      const card = {
        op: "addElement",
        target: { slide: 0 },
        kind: "rect",
        fill: "#1E293B",
        paragraphs: [{ runs: [{ text: "New", color: "#F8FAFC" }] }],
        offset: { x: 5_000_000, y: 0, cx: 1_000_000, cy: 500_000 },
      };
      const ops = [dark, { ...correct, themed: true }, card];
      const seen = ({ deck: { slides } }: OpenedPptx) =>
        (slides[0]?.elements ?? []).map((shape) => ({
          fill: "fill" in shape && shape.fill?.type === "solid" ? shape.fill.color : "",
          words: "text" in shape ? shape.text?.paragraphs.map(({ runs: [run] }) => run?.color) : [],
        }));
      expect(seen((await applyOps(deck, ...ops)).reopened)[0]?.words).toEqual(["#FFCC00", "#FFCC00"]);
      const [old, added] = seen((await applyOps(deck, ...ops, light)).reopened);
      expect(old).toEqual(seen(await openPptx(buildDeck(deck)))[0]);
      expect([luminance(added!.fill)! > 0.7, contrastRatio(added!.words![0]!, added!.fill) > 4.5]).toEqual([
        true,
        true,
      ]);
    });
  });

  describe("that turns the pages of a deck", () => {
    const turn = (lt1: string, dk1: string, others = {}) => ({
      ...{ op: "applyTheme", name: "x", turnsPages: true },
      colors: { lt1, dk1, ...others },
    });
    const dark = turn("#111827", "#F9FAFB");
    const fillsIn = ({ deck: { slides } }: OpenedPptx) => {
      const drawn = (element: SlideElement): SlideElement[] =>
        element.type === "group" ? element.children.flatMap(drawn) : [element];
      const shapes = slides[0]?.elements.flatMap(drawn) ?? [];
      return [slides[0]?.background, ...shapes.map((shape) => ("fill" in shape ? shape.fill : undefined))].map(
        (fill) => (fill?.type === "solid" ? fill.color : fill?.type),
      );
    };

    it("darkens a background that is a picture of a single colour, but no other picture", async () => {
      const pictureOf = (...levels: number[]) =>
        encodePng({
          width: 2,
          height: 1,
          channels: 3,
          data: Uint8Array.from(levels.flatMap((level) => [level, level, level])),
        });
      const background = '<p:bg><p:bgPr><a:blipFill><a:blip r:embed="rId9"/><a:stretch/></a:blipFill></p:bgPr></p:bg>';
      const rels = [{ id: "rId9", type: "image", target: "../media/image1.png" }];
      const pageAfter = async (picture: Uint8Array) => {
        const deck = { slides: [{ background, rels }], parts: { "ppt/media/image1.png": picture } };
        return fillsIn((await applyOps(deck, dark)).reopened)[0];
      };
      expect([await pageAfter(pictureOf(255, 255)), await pageAfter(pictureOf(255, 200))]).toEqual([
        "#111827",
        "image",
      ]);
    });

    it("darkens all cards in resized groups, whose elements have other coordinates than the page", async () => {
      const card = (id: number) =>
        groupXml(
          [
            shapeXml({ id: id + 1, box: [0, 0, 2e6, 2e6], properties: solidFillXml("F1F5F9") }),
            shapeXml({ id: id + 2, box: [1e5, 1e5, 1.8e6, 9e5], properties: solidFillXml("1D4ED8") }),
            shapeXml({ id: id + 3, box: [1e5, 11e5, 1.8e6, 5e5], text: "Words" }),
          ],
          { id, box: [0, 0, 2e6, 2e6] },
        ).replace('<a:off x="0" y="0"/>', `<a:off x="${id * 3e5}" y="0"/>`);
      const fills = fillsIn((await applyOps({ slides: [[10, 20].map(card).join("")] }, dark)).reopened);
      expect(fills.filter((_, at) => at % 3 === 1).map((color) => luminance(color ?? "")! < 0.1)).toEqual([true, true]);
    });

    it("keeps a dark column beside the text dark, and makes a dark mark light", async () => {
      const fill = '<a:solidFill><a:schemeClr val="tx2"/></a:solidFill>';
      const shapes = [
        shapeXml({ id: 2, box: [0, 0, 500_000, 6_858_000], properties: fill }),
        shapeXml({ id: 3, box: [5_000_000, 3_000_000, 200_000, 200_000], properties: fill }),
      ];
      const deck = { slides: [shapes.join("")], masters: [{ theme: themeXml({ dk2: "123C3A", lt2: "F4F1EA" }) }] };
      expect(fillsIn((await applyOps(deck, dark)).reopened)).toEqual(["#111827", "#123C3A", "#F4F1EA"]);
    });

    it.each([
      [{ lt2: "#F1F5F9", dk2: "#334155" }, "#F1F5F9"],
      [{}, expect.stringMatching(/^#[EF]/)],
    ])("gives pale cards to a dark deck whose theme calls its light colours dark (%#)", async (seconds, card) => {
      const theme = themeXml({ dk1: "FFFFFF", lt1: "0E1A33", dk2: "9FB4D9", lt2: "16264A" });
      const properties = '<a:solidFill><a:schemeClr val="bg2"/></a:solidFill>';
      const deck = { slides: [shapeXml({ id: 2, text: "Card", properties })], masters: [{ theme }] };
      const white = turn("#FFFFFF", "#1F2937", seconds);
      const [black, mint] = [{ lt1: "#0A0A0A" }, { dk2: "#AADDAA" }].map((colors) => ({ ...white, colors }));
      expect(fillsIn((await applyOps(deck, white)).reopened)).toEqual(["#FFFFFF", card]);
      expect(fillsIn((await applyOps(deck, white, turn("#0E1A33", "#FFFFFF"))).reopened)).toEqual([
        "#0E1A33",
        "#16264A",
      ]);
      expect(fillsIn((await applyOps(deck, black!)).reopened)).toEqual(["#0A0A0A", "#16264A"]);
      expect(fillsIn((await applyOps(deck, mint!)).reopened)).toEqual(["#0E1A33", "#16264A"]);
    });

    it("darkens tables in built-in styles, whose words can still be read, and gives them back as they were", async () => {
      const table = (id: string, at: number) =>
        tableXml([["Year"], ["2024"], ["2025"], ["Sum"]], { id: at + 2 }).replace(
          "<a:tblPr/>",
          `<a:tblPr firstRow="1" lastRow="1" bandRow="1"><a:tableStyleId>${id}</a:tableStyleId></a:tblPr>`,
        );
      const styles = [
        "{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}",
        "{8EC20E35-A176-4012-BC5E-935CFFF8708E}",
        "{2D5ABB26-0587-4C30-8999-92F81FD0307C}",
      ];
      const deck = { slides: [styles.map(table).join("")], masters: [{ theme: themeXml({ accent1: "1F4E8C" }) }] };
      const cellsIn = ({ deck: { slides } }: OpenedPptx) =>
        (slides[0]?.elements ?? []).flatMap((element) =>
          element.type === "table"
            ? element.rows.map(([cell]) => ({
                fill: cell?.fill?.type === "solid" ? cell.fill.color : undefined,
                words: cell?.text?.paragraphs[0]?.runs[0]?.color ?? "",
              }))
            : [],
        );
      const cells = cellsIn((await applyOps(deck, dark)).reopened);
      expect(cells).toHaveLength(12);
      for (const { fill = "#111827", words } of cells)
        expect([luminance(fill)! < 0.18, contrastRatio(words, fill) > 4.5]).toEqual([true, true]);
      const { reopened } = await applyOps(deck, dark, { ...dark, colors: { lt1: "#FFFFFF" } });
      expect(cellsIn(reopened)).toEqual(cellsIn(await openPptx(buildDeck(deck))));
      expect(reopened.archive.readText("ppt/slides/slide1.xml")).toContain(styles[0]);
    });

    it("gives them their own colours back if plain ones are sent, and those that are sent again", async () => {
      const own = { dk1: "3F2E2E", lt1: "FFFFFF", dk2: "0B3B3C", lt2: "FFF7ED" };
      const fill = (name: string) => `<a:solidFill><a:schemeClr val="${name}"/></a:solidFill>`;
      const shapes = ["bg2", "tx2"].map((name, at) =>
        shapeXml({ id: at + 2, box: [at * 1e6, 0, 9e5, 9e5], properties: fill(name) }),
      );
      const deck = { slides: [shapes.join("")], masters: [{ theme: themeXml(own) }] };
      const light = turn("#FFFFFF", "#0F172A", { lt2: "#F1F5F9", dk2: "#334155" });
      expect(fillsIn((await applyOps(deck, dark, light)).reopened)).toEqual(["#FFFFFF", "#FFF7ED", "#0B3B3C"]);
      expect(fillsIn((await applyOps(deck, dark, light, light)).reopened)).toEqual(["#FFFFFF", "#F1F5F9", "#334155"]);
    });
  });

  it("has readable words and bands on dark pages, and the company's own colours again on light ones", async () => {
    const navy = { lt1: "FFFFFF", dk1: "1F2937", lt2: "E8EEF5", dk2: "0B4A36", accent1: "0F3C78" };
    const words = ["accent1", "tx2"].map((name, at) => {
      const look = `<a:rPr lang="en"><a:solidFill><a:schemeClr val="${name}"/></a:solidFill></a:rPr>`;
      return shapeXml({ id: at + 2, paragraphs: `<a:p><a:r>${look}<a:t>Words</a:t></a:r></a:p>` });
    });
    const fill = (color: string) => `<a:tcStyle><a:tcBdr/><a:fill>${solidFillXml(color)}</a:fill></a:tcStyle>`;
    const ink = (color: string) => `<a:tcTxStyle><a:srgbClr val="${color}"/></a:tcTxStyle>`;
    const areas = `<a:wholeTbl>${ink("1F2937")}${fill("F2F5FA")}</a:wholeTbl><a:firstRow>${ink("FFFFFF")}${fill("C2410C")}</a:firstRow>`;
    const styles = `<a:tblStyleLst xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" def="{1}"><a:tblStyle styleId="{1}" styleName="Own">${areas}</a:tblStyle></a:tblStyleLst>`;
    const table = tableXml([["Year"], ["2025"]], { id: 9 }).replace(
      "<a:tblPr/>",
      '<a:tblPr firstRow="1"><a:tableStyleId>{1}</a:tableStyleId></a:tblPr>',
    );
    const deck = {
      slides: [words.join("") + table],
      masters: [{ theme: themeXml(navy) }],
      parts: { "ppt/tableStyles.xml": styles },
    };
    const colorIn = (text?: TextBodyModel) => text?.paragraphs[0]?.runs[0]?.color ?? "";
    const looks = ({ deck: { slides }, archive }: OpenedPptx) => ({
      words: (slides[0]?.elements ?? []).flatMap((shape) => ("text" in shape ? colorIn(shape.text) : [])),
      table: (slides[0]?.elements ?? []).flatMap((shape) =>
        shape.type === "table"
          ? shape.rows.flatMap(([cell]) => [colorIn(cell?.text), cell?.fill?.type === "solid" ? cell.fill.color : ""])
          : [],
      ),
      accent: /<a:accent1><a:srgbClr val="(\w+)"/.exec(archive.readText("ppt/theme/theme1.xml") ?? "")?.[1],
    });
    const turn = (colors: object) => ({ op: "applyTheme", name: "x", colors, turnsPages: true });
    const dark = turn({ lt1: "#10192B", dk1: "#F4F6FA", lt2: "#22332D", dk2: "#8FD3B6" });
    const { accent1: _, ...light } = navy;

    const night = looks((await applyOps(deck, dark)).reopened);
    expect(night.words[1]).toBe("#8FD3B6");
    expect(contrastRatio(night.words[0] ?? "", "#10192B")).toBeGreaterThan(4.5);
    const [header, headerFill, cell = "", band = ""] = night.table;
    expect([header, headerFill]).toEqual(["#FFFFFF", "#C2410C"]);
    expect([luminance(band)! < 0.1, contrastRatio(cell, band) > 4.5]).toEqual([true, true]);

    const day = looks((await applyOps(deck, dark, turn(light))).reopened);
    expect(day).toEqual(looks(await openPptx(buildDeck(deck))));
  });

  it("only changes the accent that is sent, also if another is a shade of it", async () => {
    const fill = (name: string) => `<a:solidFill><a:schemeClr val="${name}"/></a:solidFill>`;
    const shapes = [fill("accent1"), fill("accent2"), fill("accent6"), solidFillXml("E0752D")].map((properties, at) =>
      shapeXml({ id: at + 2, box: [at * 1e6, 0, 9e5, at === 0 ? 5e6 : 9e5], properties }),
    );
    const orange = themeXml({ accent1: "1F4E8C", accent2: "E0752D", accent6: "AF561A" });
    const green = { ...theme, colors: { accent6: "#4C9F70" } };
    const { reopened } = await applyOps({ slides: [shapes.join("")], masters: [{ theme: orange }] }, green);
    const colors = ["#1F4E8C", "#E0752D", "#4C9F70", "#E0752D"];
    expect(reopened.deck.slides[0]?.elements).toMatchObject(colors.map((color) => ({ fill: { color } })));
  });

  it("has a master without a background show the theme's", async () => {
    const { reopened, result } = await applyOps(
      { ...DECK, masters: [{ background: "" }] },
      { ...theme, colors: { lt1: "#F5EEDD" } },
    );
    expect(result[0]?.after).toMatchObject({ backgrounds: 3 });
    expect(reopened.deck.slides[0]?.background).toMatchObject({ color: "#F5EEDD" });
    expect(reopened.archive.readText("ppt/slideMasters/slideMaster1.xml")).toMatch(
      /<p:bg><p:bgPr><a:solidFill><a:schemeClr val="bg1"/,
    );
  });

  it("changes the scheme alone, and leaves the colours that slides spell out", async () => {
    const { reopened } = await applyOps(DECK, { ...theme, schemeOnly: true });
    expect(reopened.deck.slides[2]?.elements).toMatchObject([{ fill: { color: "#C00000" } }]);
    expect(reopened.archive.readText("ppt/theme/theme1.xml")).toMatch(/<a:accent1><a:srgbClr val="0000C0"\/>/i);
  });

  it("replaces a typeface wherever it is named, and nothing else of the theme", async () => {
    const run = '<a:rPr><a:latin typeface="Old &amp; Grey" panose="020B" charset="0"/><a:ea typeface="Old"/></a:rPr>';
    const deck = { slides: [shapeXml({ paragraphs: `<a:p><a:r>${run}<a:t>a</a:t></a:r></a:p>` })] };
    const replace = (typefaces: object) => ({ op: "applyTheme", name: "Other", colors: {}, typefaces });
    const { reopened, result } = await applyOps(deck, replace({ "Old & Grey": "New" }));
    expect(result).toMatchObject([{ after: { replaced: 1 } }]);
    expect(reopened.archive.readText("ppt/slides/slide1.xml")).toContain(
      '<a:latin typeface="New"/><a:ea typeface="Old"/>',
    );
    expect(reopened.archive.readText("ppt/theme/theme1.xml")).not.toContain("Other");
    expect(await batchRefusal(deck, replace({ Arial: "New" }))).toContain("No text names these typefaces");
  });
});

const slot = { name: "Title", type: "title", idx: "0", offset: { x: 0, y: 0, cx: 10, cy: 10 } };
const family = (...slots: unknown[]) => ({
  name: "Brand",
  theme: { name: "Brand", colors: {} },
  layouts: [{ name: "Cover", slots }],
});

describe("templates", () => {
  const layoutPath = "ppt/slideLayouts/slideLayout2.xml";

  it("a slide can use the layout of a new template in the same transaction", async () => {
    const { reopened, result } = await applyOps(
      DECK,
      { op: "createTemplateFamily", family: family(slot) },
      { op: "addSlideWithLayout", target: { slide: 0 }, layoutPath },
    );
    expect(result[0]?.after).toMatchObject({ name: "Brand", layouts: [{ path: layoutPath }] });
    expect(reopened.deck.slides[1]).toMatchObject({ layoutPath, elements: [{ placeholder: "title" }] });
  });

  it("a layout is only installed once", async () => {
    const template = await openPptx(buildDeck({ masters: [{ theme: themeXml({ accent1: "123456" }) }] }));
    const install = { op: "installTemplateLayout", bundle: copySlide(template, 0) };
    const { result } = await applyOps(DECK, install, install);
    expect(result[0]?.after).toMatchObject({ sourceLayoutPath: "ppt/slideLayouts/slideLayout1.xml", layoutPath });
    expect(result[1]?.after).toEqual(result[0]?.after);
  });
});

const sections = (section: unknown) => ({ op: "setSections", sections: [section] });
const search = { op: "findReplace", find: "z", replace: "" };

it.each([
  [{ op: "setSlideSize", cx: 12192000, cy: 6858000 }, "the deck size could not be changed."],
  [{ op: "setSlideSize", cx: 0, cy: 6858000 }, "cx is not valid"],
  [{ op: "setSlideSize", cx: 12192000, cy: 720 }, "cy is not valid"],
  [search, '"z" was not found anywhere in the deck. Matching is per text run'],
  [{ ...search, slideIndex: 0, elementId: "e_2" }, 'was not found in element "e_2" on slide 0.'],
  [
    { ...search, slideIndex: 1, elementId: "e_2" },
    'elementId "e_2" did not resolve to an element on slide 1 — use ids',
  ],
  [sections({ name: "a", slideIndexes: [0] }), 'section 0 has "slideIndexes" — the field is "slideIndices"'],
  [sections({ name: "a", id: '"/>', slideIndices: [] }), 'section 0 "id" may only contain letters'],
  [
    sections({ name: "a", slideIndices: [0, 3] }),
    '("a") slideIndices[1] = 3 is out of range (the deck has 3 slide(s), valid indices 0-2)',
  ],
  [sections({ name: "a", id: "intro", slideIndices: [] }), 'section 0 "id" must be an upper-case GUID in braces'],
  [
    { op: "createTemplateFamily", family: { ...family(slot), elements: [{ kind: "oval", offset: slot.offset }] } },
    'family.elements[0].kind is not valid (expected "textbox" or a preset geometry name',
  ],
  [{ op: "addSection", atSlideIndex: 3, name: "a" }, 'op "addSection": the section change was rejected.'],
  [{ op: "addSection", atSlideIndex: 0 }, "name is not valid"],
  [{ op: "moveSection", id: "x", dir: "Up" }, 'needs "dir": up/down.'],
  [{ op: "applyTheme", name: "a", colors: [] }, 'needs "colors": a scheme-slot'],
  [{ op: "createTemplateFamily" }, "Error: A template family requires name, theme and 1–100 layouts"],
  [{ op: "createTemplateFamily", family: family(slot, slot) }, "Error: Slots require a native type, unique uint idx"],
  [{ op: "installTemplateLayout", bundle: {} }, "Template installation needs a prepared native layout/master chain."],
])("refuses a bad deck op (%#)", async (op, message) => {
  expect(await batchRefusal(DECK, op)).toContain(message);
});
