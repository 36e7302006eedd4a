/** Whole slides: adding, copying, moving, hiding and deleting them, their layouts and their sections. */
export {
  deleteSlides,
  duplicateSlides,
  hideSlides,
  layoutSubmenu,
  newSlide,
  ON_SLIDES,
  resetSlide,
  SLIDE_ENTRIES,
} from "./commands.ts";
export { followStructure } from "./follow-structure.ts";
export { hasFooters } from "./footers.ts";
export { layoutName } from "./layout-names.ts";
export { SLIDES_GROUP } from "./ribbon.tsx";
export { addSection, collapseSection, renameSection, sectionMenu, sectionName } from "./sections.tsx";
export {
  canDeleteSlides,
  chooseSlides,
  type Drop,
  editSelectedSlides,
  forSelectedSlides,
  inTurn,
  moveSelectedSlides,
  onSlide,
  removeSlides,
  sectionOf,
  transact,
} from "./slide-list.ts";
