/** Reads a slide, layout or master into a `SlideModel`, including everything that it inherits and refers to. */
export { inheritedBackground } from "./background.ts";
export { buildDecorations, inheritedWeight } from "./decorations.ts";
export { ALTERNATIVE_KINDS } from "./dispatch.ts";
export { type GroupChildSlice, sliceGroupChildren, sliceGroupChildXmls } from "./group.ts";
export { readDefaultTextStyle, slideInheritanceCtx } from "./inheritance.ts";
export {
  byPartNumber,
  cSldName,
  designName,
  listMasterParts,
  type MasterPartInfo,
  parseMasterPart,
  partDisplayName,
  templateThemeCtx,
} from "./master-parts.ts";
export { TABLE_STYLES_PATH } from "./part-readings.ts";
export { parseSlideFromArchive } from "./read-slide.ts";
export { canWait, isUnread, unreadSlide } from "./unread-slide.ts";
