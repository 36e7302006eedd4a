/** The edits of whole slides, their order and the deck. */
import { z } from "zod";
import {
  animationInput,
  args,
  atFitWidth,
  bodyText,
  boundedString,
  color,
  commentKey,
  comments,
  filePath,
  finiteNumber,
  fitWidth,
  flag,
  headerFooter,
  imageFillMode,
  nonNegativeInteger as index,
  indexOrMinusOne,
  label,
  list,
  map,
  onSlide,
  record,
  sectionEdits,
  sections,
  sizeEmu,
  textSearch,
  themeFonts,
  transitionKind,
  url,
} from "../../records/index.ts";
import {
  failure,
  openResult,
  renderSlideNullable as slide,
  slideSections,
  renderSlidesNullable as slides,
  slidesAndIndex,
} from "../results.ts";
import { edit, method } from "./entry.ts";

const afterSlide = { sourceIndex: index, ...atFitWidth };
const onSlideOrAll = { slideIndex: indexOrMinusOne };
const behind = { ...onSlideOrAll, ...atFitWidth };

const background = z.discriminatedUnion("kind", [
  record({ ...behind, kind: z.literal("solid"), color }),
  record({
    ...behind,
    kind: z.literal("gradient"),
    from: color,
    to: color,
    angleDeg: finiteNumber.optional(),
    radial: flag.optional(),
  }),
  record({
    ...behind,
    kind: z.literal("image"),
    mode: imageFillMode,
    /** Whether to ask for a file. With false, the picture behind the slide `sourceSlideIndex` is used. */
    pick: flag.optional(),
    sourceSlideIndex: index.optional(),
    /** Further slides that get the same picture in the same step. The file is chosen before the step begins. */
    alsoOn: list(index).optional(),
  }),
  record({ ...behind, kind: z.literal("reset") }),
  record({ ...behind, kind: z.literal("hideGraphics"), hidden: flag }),
]);

const pageMarkers = list(boundedString(4096), 1000).min(1);
const landingMode = z.enum(["replace", "append", "replace_at", "insert_at"]);

const landedPages = record({
  ...openResult.shape,
  appendedFrom: index.optional(),
  replacedIndex: index.optional(),
  insertedIndex: index.optional(),
  fallbackReason: boundedString(4096).optional(),
  imageFailures: list(record({ page: index, url }), 10_000).optional(),
});

export const DECK_EDITS = {
  /** Adds a copy of the slide. */
  addSlide: edit({ ...afterSlide, clearText: flag.optional() }, slidesAndIndex),
  addBlankSlide: edit(afterSlide, slidesAndIndex),
  addSlideWithLayout: edit({ ...afterSlide, layoutPath: filePath }, slidesAndIndex),
  /** Adds a slide in the style of its neighbours. Each line becomes a paragraph. */
  addSlideLike: edit({ slideIndex: index, title: bodyText, text: bodyText.optional(), ...atFitWidth }, slidesAndIndex),
  deleteSlide: method(args(index), slides, "mutation"),
  moveSlide: edit({ fromIndex: index, toIndex: index }, slideSections),
  landGeneratedPages: method(
    z.union([
      args(pageMarkers, fitWidth),
      args(pageMarkers, fitWidth, landingMode.optional(), index.optional(), label.optional()),
    ]),
    z.union([landedPages, failure]),
    "mutation",
  ),

  /**
   * Changes a slide's layout. Without `layoutPath`, it restores the positions of the placeholders in the present
   * layout.
   */
  setSlideLayout: edit({ ...onSlide, layoutPath: filePath.optional() }, slide),
  setSlideHidden: edit({ ...onSlide, hidden: flag }, slide),
  editBackground: method(args(background), slides, "mutation"),
  setTransition: edit({ ...onSlideOrAll, kind: transitionKind }, flag),
  setAnimations: edit({ ...onSlide, items: list(animationInput) }, flag),
  setHeaderFooter: edit({ slideIndices: list(index), ...headerFooter, notOnFirst: flag.optional() }, flag),
  setNotes: edit({ ...onSlide, text: bodyText }, flag),
  addComment: edit({ ...onSlide, text: bodyText }, comments.nullable()),
  deleteComment: edit({ ...onSlide, ...commentKey }, comments.nullable()),

  setSlideSize: edit(sizeEmu.shape, slides),
  findReplace: edit(textSearch, record({ count: index, slides }).nullable()),
  applyTheme: edit(
    {
      name: label,
      colors: map(color, 1024, boundedString(128)),
      ...themeFonts,
      /** Whether to keep colours that slides specify directly. */
      schemeOnly: flag.optional(),
      /** The new typefaces by those that they replace in the whole deck. */
      typefaces: map(label, 256, label).optional(),
      ...atFitWidth,
    },
    z.union([slides, failure]),
  ),

  setSections: method(args(sections), sections.nullable(), "mutation"),
  addSection: edit(sectionEdits.add, sections.nullable()),
  renameSection: edit(sectionEdits.rename, sections.nullable()),
  removeSection: edit(sectionEdits.remove, sections.nullable()),
  moveSection: edit(sectionEdits.move, slideSections),
};
