import { expect, test } from "vitest";
import {
  comparePackages,
  editDeck,
  groupXml,
  NO_DIFFERENCE,
  shapeXml,
  slideAt,
  tableXml,
} from "../../../testing/index.ts";
import {
  decodeRunLink,
  deleteSlide,
  ensureRunLinkRels,
  getElementLink,
  getRunLinks,
  getSlideLinks,
  insertBlankSlide,
  type LinkTarget,
  moveSlide,
  type OpenedPptx,
  setElementLink,
} from "../../index.ts";
import { captures, targetsOf } from "../deck.fixture.ts";

const url = (address: string): LinkTarget => ({ kind: "url", url: address });
const firstId = (opened: OpenedPptx, index = 0) => slideAt(opened, index).elements[0]?.id ?? "";
const link = (opened: OpenedPptx, target: LinkTarget | null) => setElementLink(opened, 0, firstId(opened), target);
const rels = [{ id: "rId2", type: "hyperlink", target: "https://inner.test", external: true }];
const HLINK = '<a:hlinkClick r:id="rId2"/>';

test.each<[LinkTarget | null, string[]]>([
  [url("https://b.test/?a&b"), ["https://b.test/?a&b"]],
  [{ kind: "slide", slideIndex: 1 }, ["slide2.xml"]],
  [null, []],
])("a link replaced by %j leaves no relationship behind", async (target, targets) => {
  const { reopened } = await editDeck({ slides: [shapeXml(), ""] }, (opened) => {
    link(opened, url("https://a.test"));
    link(opened, target);
  });
  expect(getElementLink(reopened, 0, firstId(reopened))).toEqual(target);
  expect(targetsOf(reopened, slideAt(reopened).path).slice(1)).toEqual(targets);
});

test("a link still leads to its slide after that was moved, and a link to a missing slide isn't written", async () => {
  const { opened, saved } = await editDeck({ slides: [shapeXml(), ""] }, (o) =>
    link(o, { kind: "slide", slideIndex: 1 }),
  );
  moveSlide(opened, 1, 0);
  expect(getElementLink(opened, 1, firstId(opened, 1))).toEqual({ kind: "slide", slideIndex: 0 });
  const refused = await editDeck(saved, (o) => link(o, { kind: "slide", slideIndex: 2 }));
  expect(refused.result).toBeNull();
  expect(comparePackages(saved, refused.saved)).toEqual(NO_DIFFERENCE);
});

test("a link to a slide whose file number is above the number of slides has an absolute target", async () => {
  const { opened, reopened } = await editDeck({ slides: [shapeXml(), "", ""] }, (o) => {
    link(o, { kind: "slide", slideIndex: 1 });
    insertBlankSlide(o, 2);
    for (const _ of [0, 1]) deleteSlide(o, 2);
    expect(targetsOf(o, slideAt(o).path)).toContain("slide2.xml");
    insertBlankSlide(o, 1);
    link(o, { kind: "slide", slideIndex: 2 });
  });
  expect(targetsOf(opened, slideAt(opened).path)).toContain("/ppt/slides/slide5.xml");
  expect(getElementLink(reopened, 0, firstId(reopened))).toEqual({ kind: "slide", slideIndex: 2 });
  deleteSlide(reopened, 1);
  expect(getElementLink(reopened, 0, firstId(reopened))).toEqual({ kind: "slide", slideIndex: 1 });
});

test("linking a shape keeps the links in its text", async () => {
  const shapes = shapeXml({ paragraphs: `<a:p><a:r><a:rPr>${HLINK}</a:rPr><a:t>x</a:t></a:r></a:p>` });
  const { reopened } = await editDeck({ slides: [{ shapes, rels }] }, (opened) => link(opened, url("https://a.test")));
  expect(getSlideLinks(reopened, 0)).toMatchObject([{ target: url("https://a.test") }]);
  expect(getRunLinks(reopened, 0)).toMatchObject([{ target: url("https://inner.test") }]);
});

test("a group's own link comes before those of its children, and hidden children don't change the assignment", async () => {
  const hidden = shapeXml({ id: 3 }).replace("name=", 'hidden="1" name=');
  const linked = shapeXml({ id: 4, name: "L" }).replace('"L"/>', `"L">${HLINK}</p:cNvPr>`);
  const shapes = groupXml([hidden, linked, shapeXml({ id: 5 })]);
  const { reopened } = await editDeck({ slides: [{ shapes, rels }] }, (opened) => link(opened, url("https://a.test")));
  const [group] = slideAt(reopened).elements;
  expect(getSlideLinks(reopened, 0)).toEqual([
    { elementId: group?.id, target: url("https://a.test") },
    { elementId: group?.type === "group" && group.children[0]?.id, target: url("https://inner.test") },
  ]);
});

test("new links in texts get relationships, except for a link to a missing slide", async () => {
  const links = ["slide:1", "slide:7", "slide:x"];
  const { reopened } = await editDeck({ slides: [shapeXml({ text: "a\nb\nc" }), ""] }, (opened) => {
    const [shape] = slideAt(opened).elements;
    if (!shape || !("text" in shape) || !shape.text) throw new Error("no text");
    const paragraphs = links.map((hyperlink) => ({ runs: [{ text: "x", hyperlink }] }));
    shape.text.paragraphs = paragraphs;
    shape.dirty = true;
    expect([ensureRunLinkRels(opened, 0, paragraphs), ensureRunLinkRels(opened, 0, paragraphs)]).toEqual([true, false]);
  });
  expect(getRunLinks(reopened, 0)).toMatchObject([
    { paraIndex: 0, runIndex: 0, target: { kind: "slide", slideIndex: 1 } },
    { paraIndex: 2, runIndex: 0, target: url("slide:x") },
  ]);
  expect(decodeRunLink("")).toBeNull();
});

test.each<[string, (opened: OpenedPptx) => unknown, number]>([
  ["moved", (o) => moveSlide(o, 2, 1), 1],
  ["inserted", (o) => insertBlankSlide(o, 0), 3],
  ["deleted", (o) => deleteSlide(o, 1), 1],
])(
  "links in texts lead to the same slide after one was %s, and models from before don't change",
  async (_, edit, position) => {
    const linked = (xml: string) => xml.replace(/<a:r>.*?<a:t>/, `<a:r><a:rPr>${HLINK}</a:rPr><a:t>`);
    const shapes = [shapeXml({ text: "a" }), groupXml([shapeXml({ id: 3, text: "b" })]), tableXml([["c"]])].map(linked);
    const jumps = (slide: object) => captures(JSON.stringify(slide), /"slide:(\d+)"/g).map(Number);
    const slides = [{ shapes, rels: [{ id: "rId2", type: "slide", target: "slide3.xml" }] }, "", ""];
    const { result, opened } = await editDeck({ slides }, (o) => {
      const earlier = slideAt(o);
      edit(o);
      return earlier;
    });
    expect(jumps(slideAt(opened))).toEqual(Array(3).fill(position));
    expect(jumps(result)).toEqual([2, 2, 2]);
  },
);

test("a link is found under a relationship id of any form", async () => {
  const shapes = shapeXml({ name: "L" }).replace('"L"/>', '"L"><a:hlinkClick r:id="R9f"/></p:cNvPr>');
  const { opened } = await editDeck(
    { slides: [{ shapes, rels: rels.map((rel) => ({ ...rel, id: "R9f" })) }] },
    () => {},
  );
  expect(getElementLink(opened, 0, firstId(opened))).toEqual(url("https://inner.test"));
});
