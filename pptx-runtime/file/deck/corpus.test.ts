import { describe, expect, test } from "vitest";
import { corpusDecks, editDeck, slideAt } from "../../testing/index.ts";
import {
  addMedia,
  addSection,
  addSlideComment,
  applyThemeToArchive,
  commitSaved,
  copySlide,
  createBlankPptx,
  createTemplateFamily,
  getSections,
  getSlideAnimations,
  getSlideComments,
  getSlideNotes,
  listSlideLayouts,
  moveSlide,
  type OpenedPptx,
  openPptx,
  pasteSlide,
  prepareInsertSlideWithLayout,
  remapDeckColors,
  type SlideAnimation,
  setElementLink,
  setSlideAnimations,
  setSlideNotes,
} from "../index.ts";
import { captures } from "./deck.fixture.ts";

const decks = corpusDecks();
const offset = { x: 0, y: 0, cx: 914400, cy: 914400 };
const theme = { name: "Sea", colors: { accent1: "#0F3C78", lt1: "#F8FAFC" }, minorFont: "Georgia" };
const spin: SlideAnimation = { spid: 2, effect: "spin", trigger: "onClick", durationMs: 500, delayMs: 0 };

function editEverything(opened: OpenedPptx): void {
  const { archive, deck } = opened;
  deck.slides.forEach((slide, index) => {
    expect(setSlideNotes(opened, index, "notes\n<&>")).toBe(true);
    addSlideComment(opened, index, { author: "Ann Lee", text: "comment" });
    const presets = () => captures(slide.bodySuffix, /(presetID="\d+" presetClass="\w+")/g);
    const known = presets();
    setSlideAnimations(slide, [...getSlideAnimations(slide).toReversed(), spin]);
    expect(presets()).toEqual(expect.arrayContaining(known));
    setElementLink(opened, index, slide.elements[0]?.id ?? "", { kind: "slide", slideIndex: 0 });
  });
  addMedia(opened, 0, { kind: "audio", ext: "wav", bytes: Uint8Array.of(1), offset });
  addSection(opened, deck.slides.length - 1, "Added");
  moveSlide(opened, 0, deck.slides.length);
  commitSaved(opened);
  applyThemeToArchive(opened, theme);
  remapDeckColors(opened, theme);
  const slots = [{ name: "Title", type: "title", idx: "0", offset }];
  if (archive.pathsMatching(/^ppt\/theme\/theme\d/).length > 0) {
    createTemplateFamily(opened, { name: "Sea", theme, layouts: [{ name: "Cover", slots }] });
  }
  for (const { path } of listSlideLayouts(archive).slice(-2)) prepareInsertSlideWithLayout(archive, deck, 0, path);
}

describe.skipIf(decks.length === 0)("real decks", () => {
  test.for(decks)(
    "$name stays sound through every edit, and its slides in another deck",
    async ({ bytes }, { skip }) => {
      const source = await openPptx(bytes).catch(() => undefined);
      if (!source?.deck.slides.length) return skip();

      const { reopened } = await editDeck(bytes, editEverything);
      const slide = slideAt(reopened);
      expect(getSlideNotes(reopened.archive, slide.path)).toBe("notes\n<&>");
      expect(getSlideComments(reopened.archive, slide.path).at(-1)?.author).toBe("Ann Lee");
      expect(getSlideAnimations(slide).at(-1)).toEqual(spin);
      expect(getSections(reopened).map(({ name }) => name)).toContain("Added");

      const bundles = source.deck.slides.flatMap((_, index) => copySlide(source, index) ?? []);
      const pasted = await editDeck(await createBlankPptx(), (opened) => {
        for (const [index, bundle] of bundles.entries())
          pasteSlide(opened, index, bundle, { keepSourceFormatting: true });
      });
      const shapeCounts = ({ deck }: OpenedPptx) => deck.slides.map(({ elements }) => elements.length);
      expect(shapeCounts(pasted.reopened)).toEqual([0, ...shapeCounts(source)]);
    },
  );
});
