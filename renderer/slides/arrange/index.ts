/** Moves, resizes, orders, groups, duplicates and deletes elements. */
export { type Axis, LENGTH_OF } from "./alignment.ts";
export { canTurn } from "./availability.ts";
export { deleteElements, deleteSelection } from "./delete.ts";
export { duplicateElements, duplicateSelection } from "./duplicate.ts";
export { emptyContent, insertContent, moveIntoContent } from "./insert-content.ts";
export { ARRANGE_ENTRIES, ARRANGE_GROUP, ARRANGE_KEYS, arrangeMenu } from "./menus.ts";
export { placeElements, previewPlacement } from "./place.ts";
export { type Frames, framesOf, isLine, laidOutSize, mapFrames, shifted, withFrames } from "./reframe.ts";
