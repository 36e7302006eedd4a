/**
 * The parts of a deck besides its elements: slide list, layouts, themes, notes, comments, sections, links and
 * animation.
 */
export {
  ANIMATION_EFFECTS,
  ANIMATION_TRIGGERS,
  type AnimationEffect,
  type AnimationTrigger,
  type SlideAnimation,
} from "./animation/animation.ts";
export { type EditedLines, followEditedLines } from "./animation/follow-lines.ts";
export { getSlideAnimations } from "./animation/read-timing.ts";
export { setSlideAnimations } from "./animation/write-timing.ts";
export { createBlankPptx, MAX_BLANK_SLIDE_COUNT } from "./blank/blank-deck.ts";
export type { BundleRelationship, CarriedParts, LayoutChain, SlideBundle } from "./bundles/bundle.ts";
export { isSlideLink } from "./bundles/bundle.ts";
export { type CopyOptions, collectParts, collectSlideBundle, copySlide } from "./bundles/collect.ts";
export { fitSlideBundle } from "./bundles/fit-bundle.ts";
export { fitDesignedPage } from "./bundles/fit-page.ts";
export { chooseLayout, importSourceLayout, layoutForPaste } from "./bundles/layout-choice.ts";
export { materializeSlideBundle, writeParts } from "./bundles/materialize.ts";
export type { CommentRef } from "./comments/authors.ts";
export {
  addSlideComment,
  copyCommentList,
  deleteSlideComment,
  getSlideComments,
  hasThreadedComments,
  type NewComment,
  type SlideComment,
} from "./comments/comments.ts";
export { getThreadedComments, type ThreadedComment } from "./comments/threaded-comments.ts";
export { type HeaderFooterState, readHeaderFooter } from "./header-footer.ts";
export {
  isAdoptedLayout,
  type LayoutInfo,
  type LayoutPlaceholder,
  listSlideLayouts,
  placeholderHint,
  readLayoutPlaceholders,
} from "./layouts/listing.ts";
export { addLayout } from "./layouts/new-layout.ts";
export { placeholderSpXml, prepareInsertSlideWithLayout } from "./layouts/new-slide.ts";
export { hasOwnPlace, inheritedPlace } from "./layouts/placed.ts";
export { type ElementLink, getElementLink, getSlideLinks, setElementLink } from "./links/element-links.ts";
export { decodeRunLink, encodeRunLink, type LinkTarget } from "./links/link-target.ts";
export { ensureRunLinkRels, getRunLinks, type RunLink } from "./links/run-links.ts";
export { refreshSlideJumps } from "./links/slide-jumps.ts";
export { takePlace } from "./links/slide-place.ts";
export { addMedia, MEDIA_MIME, type NewMediaSpec } from "./media/add-media.ts";
export { encodePng } from "./media/png.ts";
export {
  BLANK_SLIDE_XML,
  LAYOUT_CONTENT_TYPE,
  layoutPartXml,
  MASTER_CONTENT_TYPE,
  THEME_CONTENT_TYPE,
} from "./new-parts.ts";
export { getSlideNotes, setSlideNotes } from "./notes/notes.ts";
export { createNotesSlide } from "./notes/notes-parts.ts";
export { relate } from "./part-relations.ts";
export { addSection, removeSection, renameSection } from "./sections/section-edits.ts";
export { getSections, type NewSection, type SectionInfo, setSections } from "./sections/section-list.ts";
export { moveSection, moveSlide } from "./sections/slide-order.ts";
export { presentSlide, readSlideEntries, registerSlidePart, type SlideEntry } from "./slide-list.ts";
export {
  adoptTableStyles,
  ensureTableStylePart,
  type TableStyleDefinitions,
  tableStylesUsedBy,
} from "./table-styles.ts";
export { keepTextDefaults, textDefaults } from "./text-defaults.ts";
export { listLevels, statesAllTitles, TITLE_SIZE } from "./theme-defaults.ts";
export { adaptingWords } from "./themes/color-elements.ts";
export { remapDeckColors } from "./themes/color-remap.ts";
export { type FaintLines, faintLines, keepLinesVisible } from "./themes/crossing-lines.ts";
export { linkThemeFonts } from "./themes/font-remap.ts";
export {
  hasDarkPages,
  isTurnedSlide,
  meantColors,
  nameSlotsAsUsual,
  newColors,
  rememberAccents,
  turnPages,
  turnPagesBack,
  visibleAccents,
  wantsDarkPages,
} from "./themes/page-sides.ts";
export { replacePlainPictures } from "./themes/plain-backgrounds.ts";
export { createTemplateFamily, type TemplateFamily, type TemplateLayout } from "./themes/template-family.ts";
export {
  TEMPLATE_SLOT_TYPES,
  type TemplateFamilySpec,
  type TemplateLayoutSpec,
  type TemplateSlotSpec,
  validateTemplateFamily,
} from "./themes/template-spec.ts";
export { withTypeface } from "./themes/theme-fonts.ts";
export { applyThemeToArchive, showThemeBackground, type ThemeSpec } from "./themes/theme-parts.ts";
