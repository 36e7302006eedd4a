import { expect, test } from "vitest";
import { comparePackages, editDeck, NO_DIFFERENCE } from "../../../testing/index.ts";
import {
  addSection,
  getSections,
  moveSection,
  moveSlide,
  type OpenedPptx,
  removeSection,
  renameSection,
  setSections,
} from "../../index.ts";
import { partOf } from "../deck.fixture.ts";

type Edit = (opened: OpenedPptx) => unknown;
const slides = Array<string>(5).fill("");

/** Two sections: "A:01 B:234" gives them these slides, and their names as ids. */
async function deckWith(sections: string): Promise<Uint8Array> {
  const parsed = sections
    .split(" ")
    .filter(Boolean)
    .map((section) => {
      const [name = "", members = ""] = section.split(":");
      return { id: name, name, slideIndices: [...members].map(Number) };
    });
  return (await editDeck({ slides }, (opened) => setSections(opened, parsed))).saved;
}

function summary(opened: OpenedPptx): [string, string] {
  const sections = getSections(opened).map(({ name, slideIndices }) => `${name}:${slideIndices.join("")}`);
  return [sections.join(" "), opened.deck.slides.map(({ path }) => Number(path.at(-5)) - 1).join("")];
}

test.each<[string, string, Edit, string, string?]>([
  ["add first", "", (o) => addSection(o, 0, "N"), "N:01234"],
  ["add later", "", (o) => addSection(o, 3, "N"), "Default Section:012 N:34"],
  ["add at a start", "A:01 B:234", (o) => addSection(o, 2, "N"), "A:01 B: N:234"],
  ["add in the lead", "A:34", (o) => addSection(o, 1, "N"), "N:12 A:34"],
  ["rename", "A:30 B:1", (o) => renameSection(o, "A", '$&<"'), '$&<":30 B:1'],
  ["remove the first", "A:01 B:234", (o) => removeSection(o, "A"), "B:01234"],
  ["remove among scattered", "A:40 B:2 C:3", (o) => removeSection(o, "C"), "A:01 B:234"],
  ["move a section", "A:12 B:34", (o) => moveSection(o, "B", "up"), "B:12 A:34", "03412"],
  ["move past an empty one", "A: B:01234", (o) => moveSection(o, "A", "down"), "B:01234 A:"],
  ["move a slide beyond the end", "A:01 B:234", (o) => moveSlide(o, 0, 9), "A:0 B:1234", "12340"],
  ["move a slide into the lead", "A:234", (o) => moveSlide(o, 3, -1), "A:34", "30124"],
  ["move without sections", "", (o) => moveSlide(o, 1, 2), "", "02134"],
  ["set unknown slides", "A:09 B:0", () => {}, "A:0 B:0"],
])("%s", async (_, before, edit, after, order = "01234") => {
  const { opened, reopened } = await editDeck(await deckWith(before), edit);
  expect(summary(opened)).toEqual([after, order]);
  expect(summary(reopened)).toEqual([after, order]);
});

test.each<[string, Edit]>([
  ["a section at no slide", (o) => addSection(o, 5, "N")],
  ["an unknown section", (o) => renameSection(o, "X", "N") ?? removeSection(o, "X") ?? moveSection(o, "X", "down")],
  ["a move off either end", (o) => moveSection(o, "A", "up") ?? moveSection(o, "B", "down")],
  ["a slide's move to nowhere", (o) => moveSlide(o, 4, 9) || moveSlide(o, 5, 0) || moveSlide(o, 0, Number.NaN)],
])("%s is refused", async (_, edit) => {
  const { result, original, saved } = await editDeck(await deckWith("A:01 B:234"), edit);
  expect(result).toBeFalsy();
  expect(comparePackages(original, saved)).toEqual(NO_DIFFERENCE);
});

const EXTENSIONS = '<p:extLst><p:ext uri="other"/></p:extLst>';

test.each(["", EXTENSIONS, `<p:photoAlbum>${EXTENSIONS}</p:photoAlbum>`])(
  "sections are stored in the presentation's own extension list, and removed completely: %s",
  async (after) => {
    const { original, saved } = await editDeck({ presentation: { after } }, (opened) => {
      setSections(opened, [{ id: "A", name: "A", slideIndices: [0] }]);
      expect(partOf(opened, "ppt/presentation.xml")).toMatch(/sectionLst><\/p:ext><\/p:extLst><\/p:presentation>$/);
      removeSection(opened, "A");
    });
    expect(comparePackages(original, saved)).toEqual(NO_DIFFERENCE);
  },
);
