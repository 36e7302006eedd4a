import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { HeuristicMetrics, type TextRunStyle } from "../../render/index.ts";
import { buildFont, type FontDescription } from "../../testing/index.ts";
import { machineFontFolders } from "./discovery/font-folders.ts";
import { fontEngine } from "./font-engine.ts";
import { FontRegistry } from "./font-registry.ts";
import { HarfBuzzShaper } from "./harfbuzz-shaper.ts";
import {
  getPrivateFontData,
  listPrivateFontFaces,
  registerPrivateFace,
  releaseDocumentPrivateFontFaces,
  releasePrivateFontFaces,
} from "./private-faces.ts";
import { extractFace } from "./sfnt/extract-face.ts";
import { readFaceDir } from "./sfnt/face-directory.ts";
import { readTableDirectory, tableBytes } from "./sfnt/table-directory.ts";
import { createSystemFontMetrics } from "./system-font-metrics.ts";
import { WeakResourceCache } from "./weak-resource-cache.ts";

const FILES: Record<string, Uint8Array> = {
  "packaged/Twin.ttf": buildFont({ family: "Twin Packaged" }),
  "packaged/Carlito-Regular.ttf": buildFont({ family: "Carlito" }),
  "system/twin.otf": buildFont({ family: "Twin System" }),
  "system/NotoSans[wght].ttf": buildFont({ family: "Noto Sans", kerning: -80, boldGrowth: 100, chars: "AVא" }),
  "system/arial.ttf": buildFont({ family: "Arial" }),
  "system/arialbd.TTF": buildFont({ family: "Arial", subfamily: "Bold" }),
  "system/georgia.ttf": buildFont({ family: "Georgia" }),
  "system/georgiaz.ttf": buildFont({ family: "Georgia", subfamily: "Bold Italic" }),
  "system/consola.ttf": buildFont({ family: "Consolas" }),
  "system/consolab.ttf": buildFont({ family: "Consolas", subfamily: "Bold" }),
  "system/calibril.ttf": buildFont({ family: "Calibri Light" }),
  "system/Caladea-Regular.ttf": buildFont({ family: "Caladea" }),
  "system/NotoSansThai.ttf": buildFont({ family: "Noto Sans Thai", chars: "กข", advance: 700 }),
  "system/empty.ttf": new Uint8Array(),
  "system/endless.ttc": Buffer.from("ttcf\0\x01\0\0\xff\xff\xff\xff", "latin1"),
  "system/times.ttf": buildFont({ family: "Times New Roman" }),
  "system/cour.ttf": buildFont({ family: "Courier New" }),
  "system/msyh.ttc": buildFont({ family: "Microsoft YaHei UI" }, { family: "Microsoft YaHei" }),
  "system/meiryo.ttc": buildFont({ family: ".Meiryo" }, { family: "Meiryo UI" }, { family: "Meiryo" }),
  "system/ヒラギノ角ゴシック W3.ttc": buildFont({ family: "Hiragino Sans", subfamily: "W3" }),
  "system/ヒラギノ角ゴシック W6.ttc": buildFont({ family: "Hiragino Sans", subfamily: "W6" }),
  "system/Broken.ttf": buildFont({ family: "Broken" }).subarray(0, 200),
  "system/Broken-Regular.ttf": buildFont({ family: "Broken" }),
  "home/.fonts/by/package/Deep.ttf": buildFont({ family: "Deep" }),
  "home/.fonts/free.ttc": buildFont({ family: "Noto Sans CJK JP" }, { family: "Noto Sans CJK SC" }),
  "office/Lone.ttf": buildFont({ family: "Lone" }),
  "office/Pair.ttc": buildFont({ family: "Pair" }, { family: "Pair", subfamily: "Bold" }),
  "cloud/Aptos/1.ttf": buildFont({ family: "Aptos Display" }),
  "cloud/Aptos/2.ttf": buildFont({ family: "Aptos" }),
};

const root = mkdtempSync(join(tmpdir(), "fonts-"));
const under = (...paths: string[]) => paths.map((path) => join(root, path));
const folders = {
  flat: under("packaged", "system", "office"),
  cloudRoots: under("cloud"),
  privateDirs: under("office"),
};
const registry = new FontRegistry(() => folders, "win32");
const shaper = new HarfBuzzShaper();
const heuristic = new HeuristicMetrics();

function style(fontFamily: string, more: Partial<TextRunStyle> = {}): TextRunStyle {
  return { fontFamily, fontSizePx: 100, bold: false, italic: false, ...more };
}

const installed = (owner?: string) => createSystemFontMetrics([], shaper, owner, registry);

function embedding(font: Omit<FontDescription, "family">) {
  const data = buildFont({ family: "Own", ...font });
  return createSystemFontMetrics([{ family: "Own", bold: false, italic: false, data }], shaper, undefined, registry);
}

beforeAll(async () => {
  for (const [path, bytes] of Object.entries(FILES)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), bytes);
  }
  const early = installed();
  // Another test in the same process may have loaded the engine before.
  expect(early.displayFamily(style("Calibri"), "")).toBe(fontEngine() ? "Carlito" : "Calibri");
  await shaper.ready();
  expect(early.displayFamily(style("Calibri"), ""), "a miss before the engine loaded is not kept").toBe("Carlito");
});
beforeEach(releasePrivateFontFaces);
afterAll(() => rmSync(root, { recursive: true }));

test.each<[TextRunStyle, string, string, true?]>([
  [style("noto-sans"), "system/NotoSans[wght].ttf", "Noto Sans"],
  [style("Twin"), "packaged/Twin.ttf", "Twin Packaged"],
  [style("Calibri", { bold: true }), "packaged/Carlito-Regular.ttf", "Carlito"],
  [style("Arial", { bold: true }), "system/arialbd.TTF", "Arial"],
  [style("Times New Roman"), "system/times.ttf", "Times New Roman"],
  [style("Microsoft YaHei"), "system/msyh.ttc", "Microsoft YaHei"],
  [style("Meiryo"), "system/meiryo.ttc", "Meiryo"],
  [style("Meiryo UI"), "system/meiryo.ttc", "Meiryo UI"],
  [style("Broken"), "system/Broken-Regular.ttf", "Broken"],
  [style("Aptos"), "cloud/Aptos/2.ttf", "Aptos"],
  [style("Aptos Display"), "cloud/Aptos/1.ttf", "Aptos Display"],
  [style("Aptos Narrow"), "system/arial.ttf", "Arial", true],
  [style("Consolas"), "system/consola.ttf", "Consolas"],
  [style("Consolas", { bold: true, italic: true }), "system/consolab.ttf", "Consolas"],
  [style("Georgia", { bold: true, italic: true }), "system/georgiaz.ttf", "Georgia"],
  [style("Georgia", { bold: true }), "system/georgia.ttf", "Georgia"],
  [style("Calibri Light"), "system/calibril.ttf", "Calibri Light"],
  [style("Hiragino Sans"), "system/ヒラギノ角ゴシック W3.ttc", "Hiragino Sans"],
  [style("Cambria"), "system/Caladea-Regular.ttf", "Caladea"],
  [style("Microsoft Sans Serif"), "system/georgia.ttf", "Georgia", true],
  [style("Constantia"), "system/georgia.ttf", "Georgia", true],
  [style("Century Gothic"), "system/arial.ttf", "Arial", true],
  [style("Foo Code"), "system/cour.ttf", "Courier New", true],
  [style("Foo Unicode"), "system/arial.ttf", "Arial", true],
  [style("Foo Sans JP"), "system/ヒラギノ角ゴシック W3.ttc", "Hiragino Sans", true],
])("%j resolves to %s", (request, path, family, substituted) => {
  const found = registry.resolve(request);
  expect([found?.path, found?.family, found?.substituted]).toEqual([join(root, path), family, substituted]);
});

test("on Linux, fonts are found in nested folders, and free ones substitute those of other systems", () => {
  const { flat } = machineFontFolders("linux", join(root, "home"));
  const ofHome = new FontRegistry(() => ({ ...folders, flat: flat.filter((folder) => folder.startsWith(root)) }));
  expect(ofHome.resolve(style("Deep"))?.path).toBe(join(root, "home/.fonts/by/package/Deep.ttf"));
  expect(ofHome.resolve(style("Arial"))).toMatchObject({ family: "Noto Sans CJK SC", substituted: true });
});

test("on macOS, downloaded fonts are found in the folder of any release", () => {
  const assets = join(root, "AssetsV2");
  const fonts = (version: number) => join(assets, `com_apple_MobileAsset_Font${version}`, "a.asset/AssetData");
  for (const version of [7, 8, 10]) mkdirSync(fonts(version), { recursive: true });
  const { flat, privateDirs } = machineFontFolders("darwin", join(root, "home"), assets);
  expect(flat.filter((folder) => folder.startsWith(assets))).toEqual([fonts(10), fonts(8), fonts(7)]);
  expect(privateDirs.some((folder) => fonts(8).startsWith(folder))).toBe(true);
});

test("font files are only opened if no file name matches the family", () => {
  const lazy = new FontRegistry(() => ({ ...folders, flat: under("late") }));
  const write = (name: string, family: string) => writeFileSync(join(root, "late", name), buildFont({ family }));
  mkdirSync(join(root, "late"));
  write("Plain.ttf", "Plain");
  write("x.ttf", "Before");
  expect(lazy.resolve(style("Plain"))?.family).toBe("Plain");
  write("x.ttf", "After");
  expect(lazy.resolve(style("After"))?.family).toBe("After");
});

test("substitutes are chosen by the script of the text, and without one the metrics are estimated", () => {
  expect(registry.resolve(style("Foo", { substScript: "sc" }))?.path).toBe(join(root, "system/msyh.ttc"));
  const missing = style("Foo Song, Arial", { substScript: "sc" });
  expect(installed().displayFamily(missing, "A")).toBe("Foo Song, Arial");
  expect(installed().metrics(missing)).toEqual(heuristic.metrics(missing));
  expect(installed().substituted(missing)).toBe(false);
});

describe("measuring", () => {
  test("widths and kerning come from the font, and a missing glyph is estimated", () => {
    const metrics = embedding({ kerning: -80 });
    expect(metrics.measure("AVA", style("Own, Arial"))).toBe(142);
    expect(metrics.measure("AVA", style("Own", { kerning: false }))).toBe(150);
    const estimate = heuristic.measure("i", style("Own"));
    expect(metrics.measure("AViA", style("Own"))).toBe(metrics.measure("AV", style("Own")) + estimate + 50);
  });

  test("line heights come from the font's `hhea` table, but for Carlito from its Windows metrics", () => {
    expect(installed().metrics(style("Arial"))).toEqual({
      ascent: 90,
      descent: 30,
      lineHeight: 120,
      externalLeading: 10,
    });
    expect(installed().metrics(style("Calibri"))).toStrictEqual({ ascent: 95, descent: 25, lineHeight: 120 });
  });

  test("bold text in a variable font is measured at the weight 700, without kerning", () => {
    const metrics = installed();
    expect(metrics.measure("AV", style("Noto Sans"))).toBe(92);
    expect(metrics.measure("AV", style("Noto Sans", { bold: true }))).toBe(120);
    expect(metrics.measure("א", style("Noto Sans", { bold: true }))).toBe(60);
  });

  test("text in complex scripts is shaped, so that a Hebrew vowel point has no width", () => {
    const metrics = embedding({ chars: "אָ" });
    expect(metrics.measure("אָ", style("Own"))).toBe(50);
    expect(metrics.measure("אב", style("Own"))).toBe(heuristic.measure("אב", style("Own")));
  });

  test("text in a complex script that the font doesn't support is measured and drawn in one that does", () => {
    const metrics = installed();
    expect(metrics.measure("กข", style("Calibri"))).toBe(140);
    expect(metrics.displayFamily(style("Calibri"), "กข")).toBe("Noto Sans Thai");
    expect(embedding({ chars: "กข" }).displayFamily(style("Own"), "กข")).toBe("Own");
  });

  test.each([..."℃Ⅲ⭐⏰"])("the symbol %s, which Latin fonts don't have, is one em wide", (symbol) => {
    expect(installed().measure(symbol, style("Arial"))).toBe(100);
  });

  test("an unusable embedded font is replaced by an installed one", () => {
    expect(embedding({ tables: { hhea: null } }).displayFamily(style("Own"), "A")).toBe("Arial");
  });
});

describe("ink bounds", () => {
  test("contain all glyph boxes, with and without kerning", () => {
    const metrics = embedding({ kerning: -80 });
    const bounds = { x0: 5, y0: -70, y1: 0, baselineDeltaPx: 0, epsilonPx: 2 };
    expect(metrics.runInkBounds("AV ", style("Own"))).toEqual({ ...bounds, x1: 87 });
    expect(metrics.runInkBounds("AV ", style("Own", { kerning: false }))).toEqual({ ...bounds, x1: 95 });
  });

  test.each<[string, string, Partial<TextRunStyle>, Partial<FontDescription>]>([
    ["blank text", " ", {}, {}],
    ["a tab", "A\t", {}, { chars: "A\t" }],
    ["an emoji", "😀", {}, { chars: "😀" }],
    ["a complex script", "א", {}, { chars: "א" }],
    ["a missing glyph", "B", {}, {}],
    ["a synthesised style", "A", { bold: true }, {}],
    ["a variable font", "A", {}, { boldGrowth: 1 }],
    ["a colour font", "A", {}, { tables: { "SVG ": Buffer.alloc(12) } }],
  ])("are not given for %s", (_, text, more, font) => {
    expect(embedding(font).runInkBounds(text, style("Own", more))).toBeUndefined();
  });
});

describe("private faces", () => {
  const ids = () => listPrivateFontFaces().map(({ id }) => id);

  test.each([
    [style("Lone", { bold: true }), "Lone", ["Lone|00"]],
    [style("Pair", { bold: true }), "Pair", ["Pair|10"]],
    [style("Hiragino Sans W6"), "Hiragino Sans W6", ["Hiragino Sans W6|00"]],
    [style("Arial"), "Arial", []],
  ])("%j draws as %s", (request, family, offered) => {
    expect(installed().displayFamily(request, "A")).toBe(family);
    expect(ids()).toEqual(offered);
  });

  test("are kept until the last document that uses them releases them", () => {
    for (const owner of ["one", "two"]) installed(owner).metrics(style("Pair", { bold: true }));
    installed().metrics(style("Lone"));
    releaseDocumentPrivateFontFaces("one");
    expect(readFaceDir(getPrivateFontData("Pair|10")!)).toMatchObject([{ offset: 0, styleText: "pairbold" }]);
    releaseDocumentPrivateFontFaces("two");
    expect(ids()).toEqual(["Lone|00"]);
  });

  test("are separate for each document that embeds its own version of a font", () => {
    const cuts = { one: buildFont({ family: "Own", chars: "A" }), two: buildFont({ family: "Own", chars: "AB" }) };
    for (const [owner, data] of Object.entries(cuts)) {
      const fonts = [{ family: "Own", bold: false, italic: false, data }];
      createSystemFontMetrics(fonts, shaper, owner, registry).metrics(style("Own", { bold: true }));
    }
    expect(ids().map(getPrivateFontData)).toEqual([cuts.one, cuts.two]);
    releaseDocumentPrivateFontFaces("one");
    expect(listPrivateFontFaces()).toMatchObject([{ family: "Own", bold: false, italic: false }]);
    expect(ids().map(getPrivateFontData)).toEqual([cuts.two]);
  });

  test("are limited to 96, and the least recently used one is removed first", () => {
    const register = (n: number) =>
      registerPrivateFace({ family: `F${n}`, bold: false, italic: false, path: "", offset: 0 });
    for (let n = 0; n < 96; n++) register(n);
    expect(getPrivateFontData("F0|00")).toBeUndefined();
    register(96);
    expect([ids().length, ids()[0], ids().at(-2)]).toEqual([96, "F2|00", "F0|00"]);
  });
});

test("extracting a font removes legacy character maps, and changes nothing else", () => {
  const cmapOf = (bytes: Uint8Array) => {
    const font = Buffer.from(bytes);
    return tableBytes(font, readTableDirectory(font).find(({ tag }) => tag === "cmap")!);
  };
  const plain = buildFont({ family: "A" });
  expect(extractFace(plain, 0)).toEqual(plain);
  expect(cmapOf(extractFace(buildFont({ family: "A", legacyCmap: true }), 0))).toEqual(cmapOf(plain));
});

test("a weak cache returns the same value as long as it is in use, and removes collected ones", () => {
  const dead = new Set<object>();
  const cache = new WeakResourceCache<object>(2, (value) => ({ deref: () => (dead.has(value) ? undefined : value) }));
  const first = cache.getOrCreate("a", () => ({}));
  expect(cache.getOrCreate("a", () => ({}))).toBe(first);
  dead.add(first);
  cache.getOrCreate("b", () => ({}));
  expect(cache.size).toBe(1);
  for (const capacity of [0, 1.5])
    expect(() => new WeakResourceCache(capacity)).toThrow("Invalid resource cache capacity");
});
