/** The basis of all features: the bridge, the state, the selection, and the functions that send edits. */
export { api, attachments, installSlidesAdapter, projects, runtime, withIndexesIn } from "./adapter.ts";
export { activeCells, activeRange, type CellRange, cellsIn, chooseCells, rangeOfCell } from "./cells.ts";
export { adoptDocument, applySlide, applySlides, goToSlide, withLiveSelection } from "./deck.ts";
export { editDeck, editSlide, editSlideAhead, inOneStep } from "./edits.ts";
export { type ElementReference, elementTextSummary, resolveElementReference } from "./element-references.ts";
export { announceReady, followDocument } from "./follow-document.ts";
export { awaitedCommands, holdingKeys, isCommandAwaited } from "./next-keys.ts";
export {
  boundsOfFrames,
  boundsOfPoints,
  centerOf,
  type Frame,
  frameIntoGroup,
  frameOnSlide,
  frameOutOfGroup,
  frameStyle,
  intoFrame,
  outOfFrame,
  type Point,
  pathTo,
  rotated,
} from "./node-geometry.ts";
export { allNodes, directionOf, findNode, groupIdOf, isShape, presentId, updateNode, writtenText } from "./nodes.ts";
export { ON_SLIDE } from "./on-slide.ts";
export { knownId, newProjectedId } from "./projected-ids.ts";
export { type Projection, projectEdit } from "./projection.ts";
export { reportFailure, setStatus, showReason } from "./reporting.ts";
export {
  canEditSlide,
  currentSlide,
  focusStage,
  hasSelection,
  indexOfCurrentThen,
  isTyping,
  select,
  selectedNode,
  selectedNodes,
  selectedSlideIndices,
  selectWithKeys,
  shownSlide,
  stageElement,
} from "./selection.ts";
export { askSlide, placeOf } from "./slide-places.ts";
export {
  type CellAddress,
  closePane,
  type EditorCommand,
  type EditorState,
  editor,
  FIT_WIDTH,
  type Layout,
  type MasterView,
  NO_STEPS,
  NOTHING_SELECTED,
  type Pane,
  RENDER_FIT_WIDTH_PX,
  type Tool,
  togglePane,
  useEditor,
} from "./store.ts";
export { parseTabSeparated, toTabSeparated } from "./tab-separated.ts";
export {
  type AfterCommit,
  afterEarlierEdits,
  commitTransientEdits,
  isEditUnderWay,
  registerTransientEdit,
  sendAtPauses,
  settle,
  trackEdit,
} from "./transient-edits.ts";
export { upload } from "./uploading.ts";
export { useSlideQuery } from "./use-slide-query.ts";
export { useStoredSize } from "./use-stored-size.ts";
