/**
 * Describes pages for agents, and evaluates them: elements, the layout audit, free space and style. Everything is
 * computed from the render tree, in pixels of the canvas. The editor's page uses this as well.
 */
export { countContentBlocks } from "./audit/cards.ts";
export { changedTextIssues } from "./audit/changed-texts.ts";
export { collectSlideLayoutIssues } from "./audit/collect.ts";
export { colorBehind, isFainter, isReadableIn, textsThatFaded } from "./audit/contrast.ts";
export { isSideBar } from "./audit/covered-template.ts";
export { type AuditDelta, diffAuditIssues, elementsNamed, formatAuditDelta } from "./audit/delta.ts";
export { auditSlideLayout, auditSlideLayoutResult } from "./audit/display.ts";
export { wordRects } from "./audit/entries.ts";
export type { PaintPage } from "./audit/painted-ground.ts";
export { formatAudit, formatPanelAudit } from "./audit/report.ts";
export { unbrokenScale } from "./audit/text-overflow.ts";
export { cutOffPx } from "./audit/words.ts";
export { formatNativeDeckOutline, truncateOutline } from "./reading/deck-outline.ts";
export { directionNote } from "./reading/direction.ts";
export { collectLetteredInfos } from "./reading/letters.ts";
export { hex6, solidHex6 } from "./reading/node-colors.ts";
export { collidingToolIds, depthFirst, lastingIds, nodeIndex, projectedNodeId } from "./reading/node-ids.ts";
export { collectNodeInfos, editable, findNodeInfo, hasText, type NodeInfo, roomOf } from "./reading/node-infos.ts";
export {
  isMostlyBold,
  latinLength,
  layoutOf,
  RIGHT_TO_LEFT,
  runsOf,
  unwrappedLines,
  wordsOf,
} from "./reading/node-text.ts";
export type { OutlineElement, OutlineFill, OutlineSlide, OutlineText } from "./reading/outline-slide.ts";
export { formatPhraseLeft } from "./reading/phrase-left.ts";
export { formatSlideDump } from "./reading/slide-dump.ts";
export { formatSubPoints } from "./reading/sub-points.ts";
export { formatTemplateTexts } from "./reading/template-texts.ts";
export {
  emuToPx,
  GEOMETRY_PX_ERROR,
  geometryLooksLikeEmuError,
  looksLikeEmu,
  ptToPx,
  pxToEmu,
  pxToPt,
  renderedPt,
  stateFontsToPx,
  stateGeometryToPx,
} from "./reading/units.ts";
export { formatWordsSetOff } from "./reading/words-set-off.ts";
export {
  areaOf,
  bottomOf,
  centreInside,
  deepIntersection,
  intersectionArea,
  liesWithin,
  pageRect,
  rightOf,
  turnedAbout,
  unionRect,
} from "./rectangles.ts";
export { formatLayoutDensity, formatLayoutWhitespace } from "./reports/density.ts";
export { renderPageMarkdown } from "./reports/page-markdown.ts";
export {
  contentArea,
  isVacant,
  type TemplateLayout,
  templateArea,
  withoutGround,
} from "./space/content-area.ts";
export {
  type BlockRegion,
  hasPictureGround,
  isBackdrop,
  largestFreeRegion,
  pagesWithPictureBackground,
  type RoomNeed,
  regionOf,
} from "./space/free-region.ts";
export { type FreeRoom, freeRoom, roomAt } from "./space/making-room.ts";
export { facing, overrunBy, type Surroundings, surroundings, TOUCH, textRoom, wordsBox } from "./space/text-room.ts";
export { visibleRects } from "./space/visible-rects.ts";
export { inferDeckAccent } from "./style/colors.ts";
export { groundOf, type PictureColors } from "./style/ground.ts";
export {
  fromNearest,
  type HouseStyle,
  houseStyle,
  STOCK_ACCENTS,
  styleOnCard,
  type TemplateLook,
} from "./style/house-style.ts";
export { type CardStyle, inferPageStyle, type PageStyle, pickStyleDonorIndex } from "./style/page-style.ts";
export { type TableLook, TOTAL } from "./style/table-look.ts";
export { drawnShare, isParted, templateOf } from "./style/template-art.ts";
export { PPT_SINGLE } from "./style/text-rhythm.ts";
export { DEFAULT_TITLE_PT, likeliestTitle } from "./style/title.ts";
export { bestBy, median, neighbours, tally } from "./tally.ts";
export { joinPresent, percent } from "./wording.ts";
