import { ScrollTimer } from "@univerjs/engine-render";
import { type Disposer, wrapMethod } from "../../grid/index.ts";

/** As wide as a scroll bar, which lies over the cells. */
const EDGES = { t: 0, r: 15, b: 15, l: 0 };

/**
 * What is drawn over the edge of the cells scrolls them along. The grid would begin a whole column before the right one, and
 * whoever fills the last column in sight downwards would fill those beside it.
 */
export const scrollFromEdges = (): Disposer =>
  wrapMethod(
    ScrollTimer,
    "create",
    (create) =>
      (scene, type, edges = EDGES) =>
        create(scene, type, edges),
  );
