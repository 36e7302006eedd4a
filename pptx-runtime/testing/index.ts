export {
  buildDeck,
  type DeckDescription,
  type LayoutDescription,
  type MasterDescription,
  type RelDescription,
  relsXml,
  type SlideDescription,
  zipParts,
} from "./build-deck.ts";
export { buildFont, type FontDescription } from "./build-font.ts";
export { newPackageProblems, packageProblems } from "./check-package.ts";
export { comparePackages, NO_DIFFERENCE, type PackageDifference, unzipParts } from "./compare-packages.ts";
export { type CorpusDeck, corpusDecks } from "./corpus.ts";
export { COLOR_MAP, NAMESPACES, THEME_COLORS, TINY_PNG, themeXml } from "./default-parts.ts";
export { type EditedDeck, editDeck } from "./edit-deck.ts";
export { editSlide, type SlideUnderEdit, slideAt } from "./edit-slide.ts";
export {
  type Box,
  groupXml,
  paragraphsXml,
  pictureXml,
  type ShapeOptions,
  shapeXml,
  solidFillXml,
  tableXml,
} from "./shapes.ts";
