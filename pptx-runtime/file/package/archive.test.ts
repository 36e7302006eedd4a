import { expect, test } from "vitest";
import { PartMap, resolveTarget } from "../../../ooxml/index.ts";
import { buildDeck, type DeckDescription, NAMESPACES, relsXml } from "../../testing/index.ts";
import { PackageArchive } from "./index.ts";

const open = (description?: DeckDescription) => PackageArchive.open(buildDeck(description));

test.each([
  ["ppt/slides/slide1.xml", "../slideLayouts/slideLayout1.xml", "ppt/slideLayouts/slideLayout1.xml"],
  ["ppt/slides/slide1.xml", "/ppt/theme/theme1.xml", "ppt/theme/theme1.xml"],
  ["ppt/slides/slide1.xml", "./a//b%20c", "ppt/slides/a/b%20c"],
  ["ppt/slides/slide1.xml", "../../../x", "x"],
  ["presentation.xml", "slides/slide1.xml", "slides/slide1.xml"],
])("from %s, %s names %s", (base, target, path) => {
  expect(resolveTarget(base, target)).toBe(path);
});

test("the presentation gives its slides in order, less those without a relationship, and a default size", async () => {
  const ids = ["rId3", "rId9", "rId2"].map((id) => `<p:sldId id="256" r:id="${id}"/>`).join("");
  const xml = `<p:presentation ${NAMESPACES}><p:sldIdLst>${ids}</p:sldIdLst><p:sldSz/></p:presentation>`;
  const archive = await open({ slides: ["", ""], parts: { "ppt/presentation.xml": xml } });
  expect(archive.readPresentation()).toEqual({
    size: { cx: 9144000, cy: 6858000 },
    slidePaths: ["ppt/slides/slide2.xml", "ppt/slides/slide1.xml"],
  });
});

test.each([
  [null, "pptx: missing ppt/presentation.xml"],
  ["", "pptx: missing ppt/presentation.xml"],
  ["<other/>", "pptx: malformed presentation.xml"],
])("a presentation part of %j fails", async (content, message) => {
  const archive = await open({ parts: { "ppt/presentation.xml": content } });
  expect(() => archive.readPresentation()).toThrow(message);
});

test("if a layout has no link to its master, a slide only has its layout, and changing a clone doesn't change the original", async () => {
  const archive = await open();
  const whole = archive.resolveSlideChain("ppt/slides/slide1.xml");
  expect(whole.themePath).toBe("ppt/theme/theme1.xml");
  const clone = archive.clone();
  clone.writeText("ppt/slideLayouts/_rels/slideLayout1.xml.rels", relsXml([]));
  expect(clone.resolveSlideChain("ppt/slides/slide1.xml")).toStrictEqual({ layoutPath: whole.layoutPath });
  expect(archive.resolveSlideChain("ppt/slides/slide1.xml")).toEqual(whole);
});

test("a part read and written back as text keeps its byte-order mark", async () => {
  const archive = await open({ parts: { "a.xml": "\uFEFF<a/>" } });
  archive.writeText("b.xml", archive.readText("a.xml")!);
  expect(archive.readBytes("b.xml")).toEqual(archive.readBytes("a.xml"));
});

test("only cached results of replaced parts are dropped", async () => {
  const archive = await open({ parts: { "kept.xml": "<a/>", "replaced.xml": "<b/>" } });
  const [kept, replaced] = [archive.readXml("kept.xml"), archive.readXml("replaced.xml")];
  const successor = archive.clone();
  successor.writeText("replaced.xml", "<c/>");
  archive.forgetReadings(successor);
  expect(successor.readXml("kept.xml")).toBe(kept);
  expect(archive.readXml("replaced.xml")).not.toBe(replaced);
  expect(archive.readXml("replaced.xml")?.child("b")).toBeDefined();
});

test("part maps and their clones behave like separate maps after any sequence of changes", () => {
  let seed = 1;
  const random = (below: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  const first = Array.from({ length: 80 }, (_, i) => [`p${i}`, Uint8Array.of(i)] as const);
  const pairs = [{ parts: new PartMap(first), plain: new Map<string, Uint8Array>(first) }];
  for (let step = 0; step < 4000; step++) {
    const { parts, plain } = pairs[Math.max(0, pairs.length - 1 - random(2))]!;
    const path = `p${random(120)}`;
    const bytes = Uint8Array.of(step);
    const action = random(200);
    if (action < 30) expect(parts.delete(path)).toBe(plain.delete(path));
    else if (action < 36) pairs.push({ parts: parts.clone(), plain: new Map(plain) });
    else for (const map of [parts, plain]) map.set(path, bytes);
  }
  pairs.forEach(({ parts, plain }, i) => {
    expect([[...parts], parts.size]).toEqual([[...plain], plain.size]);
    const earlier = pairs[Math.max(0, i - 1)]!;
    const paths = new Set([...plain.keys(), ...earlier.plain.keys()]);
    const changed = [...paths].filter((path) => plain.get(path) !== earlier.plain.get(path));
    expect(parts.changedSince(earlier.parts).sort()).toEqual(changed.sort());
  });
});
