import { expect, test } from "vitest";
import { buildDeck, editDeck, groupXml, shapeXml, slideAt, tableXml } from "../../../testing/index.ts";
import {
  copyElementData,
  copySlide,
  deleteSlide,
  getRunLinks,
  getSlideLinks,
  moveSlide,
  type OpenedPptx,
  openPptx,
  partXml,
  pasteElements,
  pasteSlide,
  type SlideBundle,
  setElementLink,
} from "../../index.ts";

const jump = (rId: string) => `<a:hlinkClick r:id="${rId}" action="ppaction://hlinksldjump" tooltip="Go"/>`;
const linked = (rId: string, shape: string) => shape.replace(/(<p:cNvPr [^>]*)\/>/, `$1>${jump(rId)}</p:cNvPr>`);
const words = (text: string, rId: string) =>
  `<a:r><a:rPr lang="zh-CN" b="1">${jump(rId)}</a:rPr><a:t>${text}</a:t></a:r>`;
const to = (id: string, number: number) => ({ id, type: "slide", target: `../slides/slide${number}.xml` });

/** The first page is linked to the two others in every possible way, and these are linked to each other. */
const LESSON = buildDeck({
  slides: [
    {
      shapes: [
        linked("rId2", shapeXml({ id: 2, text: "Button" })),
        shapeXml({
          id: 3,
          paragraphs: `<a:p>${words("More", "rId2")}${words("More", "rId3")}</a:p><a:p>${words("Questions", "rId2")}</a:p>`,
        }),
        groupXml([linked("rId3", shapeXml({ id: 5 })), linked("rId2", shapeXml({ id: 6 }))], { id: 4 }),
        tableXml([["cell"]], { id: 7 }).replace(/<a:r>.*<\/a:r>/, words("cell", "rId2")),
      ],
      rels: [to("rId2", 2), to("rId3", 3)],
    },
    { shapes: linked("rId2", shapeXml({ text: "Questions" })), rels: [to("rId2", 3)] },
    { shapes: linked("rId2", shapeXml({ text: "Answers" })), rels: [to("rId2", 2)] },
    "",
  ],
  masters: [{ shapes: linked("rId201", shapeXml({ id: 9 })), rels: [to("rId201", 2)] }],
  presentation: {
    after:
      '<p:custShowLst><p:custShow name="Short" id="0"><p:sldLst><p:sld r:id="rId3"/><p:sld r:id="rId2"/><p:sld r:id="rId4"/></p:sldLst></p:custShow></p:custShowLst>',
  },
});

/**
 * The XML of all pages, the master and the custom show. Links to pages are replaced by the positions of these pages.
 */
function contents(opened: OpenedPptx): string[] {
  const { deck, archive } = opened;
  const paths = deck.slides.map(({ path }) => path);
  return [...paths, "ppt/slideMasters/slideMaster1.xml", "ppt/presentation.xml"].map((path) => {
    const rels = archive.readRels(path);
    const xml = partXml(opened, path).replace(/r:id="(\w+)"/g, (_, id) => {
      const name = rels.get(id)?.target.split("/").at(-1);
      return `to ${paths.findIndex((one) => one.endsWith(`/${name}`))}`;
    });
    return path === "ppt/presentation.xml" ? (/<p:custShowLst>.*<\/p:custShowLst>/.exec(xml)?.[0] ?? "") : xml;
  });
}

function cut(opened: OpenedPptx, ...indices: number[]): SlideBundle[] {
  const bundles = indices.flatMap((index) => copySlide(opened, index, { isCut: true }) ?? []);
  for (const index of indices.toReversed()) deleteSlide(opened, index);
  return JSON.parse(JSON.stringify(bundles));
}

function paste(opened: OpenedPptx, bundles: readonly SlideBundle[], afterIndex = 0): void {
  for (const [done, bundle] of bundles.entries()) pasteSlide(opened, afterIndex + done, bundle);
}

test.each<[string, (opened: OpenedPptx) => void]>([
  ["it is pasted", (o) => paste(o, cut(o, 1))],
  ["it is pasted with one that leads to it", (o) => paste(o, cut(o, 1, 2))],
  [
    "it is pasted twice, and the copy is deleted",
    (o) => {
      const bundles = cut(o, 1, 2);
      for (const _ of [1, 2]) paste(o, bundles);
      for (const _ of [1, 2]) deleteSlide(o, 1);
    },
  ],
  [
    "it is pasted again after the first paste was deleted",
    (o) => {
      const bundles = cut(o, 1);
      paste(o, bundles);
      deleteSlide(o, 1);
      paste(o, bundles);
    },
  ],
  [
    "it is pasted first, and moved back",
    (o) => {
      paste(o, cut(o, 1), -1);
      moveSlide(o, 0, 1);
    },
  ],
])("all links to a slide are restored when it is cut and %s", async (_, edit) => {
  const { opened, reopened } = await editDeck(LESSON, edit);
  const original = contents(await openPptx(LESSON));
  expect(contents(opened)).toEqual(original);
  expect(contents(reopened)).toEqual(original);
});

test("pasting a slide back doesn't restore links of texts and buttons that were changed since it was cut", async () => {
  const { reopened } = await editDeck(LESSON, (opened) => {
    const bundles = cut(opened, 1);
    setElementLink(opened, 0, slideAt(opened).elements[0]?.id ?? "", { kind: "slide", slideIndex: 2 });
    const text = slideAt(opened).elements[1];
    const run = text?.type === "shape" && text.text?.paragraphs[1]?.runs[0];
    if (!run) throw new Error("no text");
    run.text = "Exercises";
    text.dirty = true;
    paste(opened, bundles);
  });
  expect(getSlideLinks(reopened, 0)[0]?.target).toEqual({ kind: "slide", slideIndex: 3 });
  expect(getRunLinks(reopened, 0)).toMatchObject([
    { paraIndex: 0, runIndex: 0, target: { slideIndex: 1 } },
    { paraIndex: 0, runIndex: 1, target: { slideIndex: 2 } },
  ]);
});

test.each([true, false])(
  "slides pasted into another deck link to each other, and not to its own slides (cut: %s)",
  async (isCut) => {
    const source = await openPptx(LESSON);
    const bundles = [0, 1, 2].map((index) => copySlide(source, index, { isCut })).filter((one) => one !== null);
    const button = copyElementData(source, slideAt(source), slideAt(source).elements[0]!);
    const { reopened } = await editDeck({ slides: ["", "", "", ""] }, (opened) => {
      paste(opened, JSON.parse(JSON.stringify(bundles.slice(1))), 1);
      pasteSlide(opened, 3, bundles[1]!);
      pasteElements(opened, 0, [button], { dx: 0, dy: 0 });
    });
    const targets = reopened.deck.slides.map((_, index) => getSlideLinks(reopened, index).map(({ target }) => target));
    const lead = (slideIndex: number) => [{ kind: "slide", slideIndex }];
    expect(targets).toEqual([lead(2), [], lead(3), lead(2), lead(3), [], []]);
  },
);

test("pasting a cut slide into another deck restores no links there, not even if it was opened from the same file", async () => {
  const [from, to] = [await openPptx(LESSON), await openPptx(LESSON)];
  const bundles = cut(from, 1);
  deleteSlide(to, 1);
  const [before = ""] = contents(to);
  paste(to, bundles, 2);
  expect(contents(to)[0]).toBe(before);
});
