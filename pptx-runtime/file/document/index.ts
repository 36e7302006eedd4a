/** The life of an opened deck: opening, writing edited elements back into their slides, and saving. */
export { isEquation, rewriteAlternatives } from "./alternate-content.ts";
export { deleteElement, releaseElement, reorderElement, takeElement, type ZOrderMove } from "./element-list.ts";
export { DIRTY_FLAGS, elementIsDirty, foldElement, patchedElementXml } from "./element-xml.ts";
export {
  appendRawElement,
  appendRawElements,
  materializeSlide,
  type RereadElement,
  reparseElement,
} from "./materialize.ts";
export { openPptx, reparseDeck } from "./open.ts";
export { buildZip, savePptx, savePptxInChunks } from "./save.ts";
export { cleanupDeletedElementResources, cleanupSupersededSlideResources, liveSlideXml } from "./slide-resources.ts";
export { commitSaved, partXml, patchSlideXml, slideIsDirty } from "./slide-text.ts";
export { modelStrokeToPatch, strokePatchToModel } from "./stroke-patch.ts";
