import { describe, expect, test } from "vitest";
import { corpusDecks, editDeck, packageProblems, slideAt, TINY_PNG } from "../../testing/index.ts";
import * as engine from "../index.ts";
import { type OpenedPptx, openPptx, type SlideElement, type SlideModel } from "../index.ts";

const SHIFT = { dx: 100000, dy: 100000 };
const PNG = { bytes: TINY_PNG, ext: "png" };
/** The number of slides that are tested in each deck, which keeps long ones fast. */
const SLIDES_PER_DECK = 4;

const decks = (
  await Promise.all(
    corpusDecks().map(async (deck) => {
      const opened = await openPptx(deck.bytes).catch(() => undefined);
      return opened?.deck.slides.length ? [deck] : [];
    }),
  )
).flat();

function firstSlides({ deck }: OpenedPptx): [number, SlideModel][] {
  return [...deck.slides.slice(0, SLIDES_PER_DECK).entries()];
}

function restyle(opened: OpenedPptx, slide: SlideModel, element: SlideElement): void {
  const { id } = element;
  engine.setElementFont(slide, id, { bold: true, color: "#C00000" });
  engine.setElementParagraphFormat(slide, id, { bullet: "number", align: "right" });
  engine.setElementTextBodyProps(slide, id, { autofit: "shrink", insets: { l: 0 } });
  engine.setElementEffects(slide, id, { glow: { color: "#00FF00", radius: 50000 } });
  engine.setShapePresetGeometry(slide, id, "roundRect");
  engine.setElementImageFill(opened, slide, id, PNG);
  engine.setElementFill(opened, slide, id, "#FFF2CC");
  engine.replacePictureBytes(opened, slide, id, TINY_PNG, "png");
  engine.setPictureOpacity(slide, id, 0.5);
  engine.editTableCellText(slide, id, 0, 0, [{ runs: [{ text: "Edited" }] }]);
  engine.setTableColWidth(slide, id, 0, 2000000);
  for (const child of element.type === "group" ? element.children : []) {
    engine.setGroupChildFont(slide, id, child.id, { italic: true });
    engine.setElementFill(opened, slide, child.id, "#DDEBF7", { groupId: id });
  }
}

/** Groups and ungroups elements, beginning at the front, since ungrouping moves the elements in front of the group. */
function restructure(opened: OpenedPptx, slideIndex: number): void {
  for (let index = slideAt(opened, slideIndex).elements.length - 1; index >= 0; index--) {
    const id = () => slideAt(opened, slideIndex).elements[index]?.id ?? "";
    engine.editTableStructure(opened, slideIndex, id(), { kind: "insert-col", index: 0 });
    engine.mergeTableCells(opened, slideIndex, id(), { kind: "merge-down", row: 0, col: 0 });
    engine.markChartEditable(slideAt(opened, slideIndex), id());
    engine.editChartElement(opened, slideIndex, id(), { title: "Edited" });
    engine.ungroupElement(opened, slideIndex, id());
  }
  const members = slideAt(opened, slideIndex).elements.filter(engine.isShapeOrPicture);
  engine.groupElements(
    opened,
    slideIndex,
    members.map(({ id }) => id),
  );
}

function cutAndPaste(opened: OpenedPptx, slideIndex: number): void {
  const slide = slideAt(opened, slideIndex);
  const items = slide.elements.map((element) => engine.copyElementData(opened, slide, element));
  for (const { id } of [...slide.elements]) engine.deleteElement(opened, slide, id);
  engine.pasteElements(opened, slideIndex, items, SHIFT);
}

/** The type of each element and, for a diagram, whether its drawing was found. */
function kinds({ elements }: SlideModel): unknown[] {
  return elements.map((element) => [element.type, element.type === "passthrough" && element.previewShapes?.length]);
}

describe.skipIf(decks.length === 0)("on real decks", () => {
  describe.each(decks)("$name stays a sound package", ({ bytes }) => {
    test("when all elements are restyled", async () => {
      const { opened, reopened } = await editDeck(bytes, (opened) => {
        for (const [, slide] of firstSlides(opened)) {
          engine.setSlideBackground(opened, slide, "#EEEEEE");
          for (const element of slide.elements) restyle(opened, slide, element);
        }
        engine.replaceAllInDeck(opened.deck, "e", "<é>");
      });
      const counts = ({ deck }: OpenedPptx) => deck.slides.map(({ elements }) => elements.length);
      expect(counts(reopened)).toEqual(counts(opened));
    });

    test("when tables, charts, groups, layouts and the page size change", async () => {
      const { reopened } = await editDeck(bytes, (opened) => {
        const layout = engine.listSlideLayouts(opened.archive).at(-1)?.path ?? "";
        for (const [index] of firstSlides(opened)) {
          engine.setSlideLayout(opened, index, layout);
          engine.resetSlideLayout(opened, index);
          restructure(opened, index);
        }
        engine.setSlideSize(opened, 10000000, 7000000);
      });
      expect(reopened.deck.size).toEqual({ cx: 10000000, cy: 7000000 });
    });

    test("when its slides are duplicated, the originals deleted, and all elements cut and pasted", async () => {
      const { result, reopened } = await editDeck(bytes, (opened) =>
        firstSlides(opened).map(([index, slide]) => {
          engine.duplicateSlide(opened, index);
          engine.deleteSlide(opened, index);
          cutAndPaste(opened, index);
          return kinds(slide);
        }),
      );
      expect(firstSlides(reopened).map(([, slide]) => kinds(slide))).toEqual(result);
    });

    test("and so does another deck that takes its elements and slides", async ({ skip }) => {
      if ((await packageProblems(bytes)).some((problem) => /missing part|names no relationship/.test(problem))) skip();
      const source = await openPptx(bytes);
      const page = await engine.extractMergeSlideSource(bytes);
      const { reopened } = await editDeck({}, (opened) => {
        for (const [index, slide] of firstSlides(source)) {
          engine.insertBlankSlide(opened, index);
          const items = slide.elements.map((element) => engine.copyElementData(source, slide, element));
          engine.pasteElements(opened, index, items, SHIFT);
        }
        const bundle = engine.copySlide(source, 0);
        if (bundle) engine.pasteSlide(opened, SLIDES_PER_DECK, bundle, { keepSourceFormatting: true });
        if (page) engine.mergeSlideFromSource(opened, page);
      });
      for (const [index, slide] of firstSlides(source)) expect(kinds(slideAt(reopened, index))).toEqual(kinds(slide));
    });
  });
});
