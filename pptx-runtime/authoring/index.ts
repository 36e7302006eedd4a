/**
 * The builders behind the agents' tools: composed pages, charts and tables in the page's style, replaced texts,
 * restyled titles and generated pages. They calculate all geometry and return ops, without applying them.
 */
export { type AddedBlock, newPageCommands, planBlock, readPageTemplate } from "./adding.ts";
export { type ContentBlock, deckPlanPageSchema, isPlain, type PlainBlock } from "./blocks/content-block.ts";
export {
  buildChartBlockOps,
  buildTableBlockOps,
  CHART_ROOM,
  chartMarkColors,
  easyTableShares,
} from "./blocks/data-blocks.ts";
export { resolveBlockRegion } from "./blocks/placement.ts";
export { coverCropFractions } from "./cover-crop.ts";
export {
  contentRegionFraction,
  contentRegionInputSchema,
  type PlannedPage,
  planDeck,
  plannedContentOps,
} from "./deck/composer.ts";
export { buildStripMarkerOps } from "./deck/marker.ts";
export {
  CONTENT_ROLE,
  PAGE_PLAN_FILE,
  pagePlanBlocksForShell,
  pagePlanCellsForDeck,
  pagePlanCellsForShell,
  pagePlanRolesForShell,
  planEntries,
  planOf,
  type ShellExpectation,
  withCells,
} from "./deck/page-plan.ts";
export { validateDeckPagePlan, validatePagePlan } from "./deck/page-plan-rules.ts";
export { deckCanvasSchema, roleBackgroundOps, roleBackgroundsFileSchema } from "./deck/role-backgrounds.ts";
export { planDeckStructure, planShell } from "./deck/structure.ts";
export { isAreaDrawnAsLines } from "./designed/data.ts";
export { designedPages } from "./designed/designed-deck.ts";
export { type PackLook, packLookSchema } from "./designed/palette.ts";
export { scriptWithRoundMarks } from "./drawn/resized-groups.ts";
export { boxOf } from "./drawn/sent-texts.ts";
export { buildGeneratedPagePptx, buildMeasuredPptx, type FetchedImage } from "./generated/page-deck.ts";
export { parseGeneratedPageSpec } from "./generated/page-spec.ts";
export { sharedElements, usualPlaces } from "./habits/page-frame.ts";
export { planAdditions, withOpenPlace } from "./pages/additions.ts";
export { isGoodbye, isShortGoodbye } from "./pages/closing-page.ts";
export { emptiedCopyOps } from "./pages/emptied-copy.ts";
export { missingOfDeck, strikingTexts } from "./pages/final-look.ts";
export { missingLine } from "./pages/line-below-title.ts";
export { planNewPage } from "./pages/new-page.ts";
export { tagOfOldSection } from "./pages/section-tags.ts";
export { withPagesMoved } from "./pages/typed-numbers.ts";
export { buildBatchLabelOps } from "./restyle/labels.ts";
export { pagesWithLostPictures, pagesWithPatches } from "./restyle/logos.ts";
export { pageTitles, runningText } from "./restyle/page-titles.ts";
export { buildReadableOps } from "./restyle/readable.ts";
export { sectionsFromPageRanges } from "./restyle/sections.ts";
export { SEMANTIC_THEME_NAMES, semanticTheme, type ThemePreset } from "./restyle/themes.ts";
export {
  buildExecutiveStyleOps,
  buildLightCleanupOps,
  buildTitleNormalizationOps,
  EXECUTIVE_ACCENT,
  isUsualTitleSize,
  titlesInOtherSizes,
} from "./restyle/titles.ts";
export { clashingPages, outgrowsFrames, pagesOnOtherSide } from "./restyle/worse-looks.ts";
export { reflowOps } from "./rows/reflow.ts";
export { buildDisplayTextReplaceOps, type SkippedTable } from "./text/display-text.ts";
export { replaceExactText, TextMatchMismatchError } from "./text/exact-text.ts";
export { replaceFullText } from "./text/full-text.ts";
export { buildTextReflowPlan } from "./text/reflow.ts";
export { sourceText } from "./text/source-runs.ts";
export { linesWithoutStress } from "./text/stress.ts";
