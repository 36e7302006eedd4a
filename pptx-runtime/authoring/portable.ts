/** The part of this folder that browser code can import, since it doesn't depend on Node.js. */
export { freePlace, NO_ROOM } from "./drawn/free-place.ts";
export { parseGeneratedPageSpec } from "./generated/page-spec.ts";
export { entriesOn } from "./rows/entries-on.ts";
