/** Writes XML: changes to existing elements that keep everything else, and new elements. */
export { customGeometryXml } from "./geometry/custom-geometry.ts";
export { patchPictureSrcRect } from "./geometry/picture-crop.ts";
export { GEOMETRY_TAGS, presetGeometryXml } from "./geometry/preset-geometry.ts";
export { offsetXml, patchElementXfrm, patchXfrm } from "./geometry/transform.ts";
export type { NewBodyProperties, NewElementSpec, NewStroke } from "./new-elements/element-spec.ts";
export { buildGrpSpXml, calcBoundingBox } from "./new-elements/group.ts";
export { newCNvPrXml, nextCNvPrId, shapeIdsIn } from "./new-elements/insertion.ts";
export { LINE_KINDS } from "./new-elements/line.ts";
export { cropOfPhoto, transformOfNextPhoto } from "./new-elements/photo-turn.ts";
export {
  addImageMediaAndRel,
  addPicture,
  findReusableMediaPart,
  IMAGE_MIME,
  type NewPictureSpec,
} from "./new-elements/picture.ts";
export { addElement } from "./new-elements/shape.ts";
export { buildTableXml, type NewTableSpec } from "./new-elements/table.ts";
export { hex6, srgbClrXml, srgbHex } from "./paint/color.ts";
export {
  FILL_TAGS,
  type FillPatch,
  imageFillXml,
  patchElementFill,
  solidFillXml,
} from "./paint/fill.ts";
export { type GradientPatch, gradPathKind, gsLstXml } from "./paint/gradient.ts";
export { patchElementStroke, type StrokePatch } from "./paint/stroke.ts";
export { type BackgroundPatch, patchSlideBackgroundXml, removeSlideBackgroundXml } from "./slide/background.ts";
export { removeShapeTimingXml, timedShapeIds } from "./slide/timing-targets.ts";
export {
  patchSlideAdvanceTimeXml,
  patchSlideTransitionXml,
  readSlideAdvanceTimeXml,
  readSlideTransitionXml,
  TRANSITION_KINDS,
  type TransitionKind,
} from "./slide/transition.ts";
export { patchSlideHiddenXml, patchSlideShowMasterSpXml, readSlideHiddenXml } from "./slide/visibility.ts";
export { type CompiledTableStyle, compileTableStyle, NEUTRAL_TABLE_STYLE } from "./tables/compile-style.ts";
export { patchTableStyleXml } from "./tables/restyle.ts";
export type { CellAddress, TableStyleEdit } from "./tables/style-edit.ts";
export { TABLE_STYLE_PRESETS } from "./tables/style-presets.ts";
export type { TableBorderMode, TableStyleRegion, TableStyleSpec } from "./tables/style-spec.ts";
export { HAIRLINE_EMU } from "./tables/style-spec.ts";
export { ensureTableStyleXml } from "./tables/style-xml.ts";
export {
  type ContinuedLine,
  continuedLines,
  isRewritten,
  isWritten,
  likenessInOrder,
  outerBlanks,
} from "./text/continued-lines.ts";
export { continuedRuns } from "./text/continued-runs.ts";
export { isCjkFontFamily, isMonospacedFont, isSymbolFont, isThemeFontReference } from "./text/font-families.ts";
export { familySlots, patchEaSlot, patchFontSlots, slotsXml } from "./text/font-slots.ts";
export { adoptSampleFormat, withRunFormat } from "./text/level-styles.ts";
export { setInLike } from "./text/line-start.ts";
export { patchElementPPr } from "./text/paragraph-patch.ts";
export { generateParagraphXml } from "./text/paragraph-xml.ts";
export { paragraphsOf, replaceParagraphs } from "./text/paragraphs.ts";
export { hlinkXml } from "./text/run-link.ts";
export { generateRunXml } from "./text/run-xml.ts";
export { type DressedRun, hasStress, leadingLook, plainest, stressedIn, stretchesOf } from "./text/stretches.ts";
export { isConnectorXml, rebuildTxBody } from "./text/text-body.ts";
export { type ParagraphOrigin, patchEditedTextXml, patchTextElementXml } from "./text/text-patch.ts";
export { fromDegrees, fromFraction } from "./units.ts";
