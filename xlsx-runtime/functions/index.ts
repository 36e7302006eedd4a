/** Formula functions that the grid's engine lacks or computes wrongly, for the editor and the sidecar. */
export { unitRangesOf } from "./areas.ts";
export { linkedUnitsOf } from "./linked-workbooks.ts";
export { functionsFor, patchEngine, registerFunctions } from "./register.ts";
export { registerExecutors } from "./registry.ts";
export { singleValueOf } from "./single-function.ts";
export { countUsedRows, PartialCells } from "./used-rows.ts";
export { firstValue } from "./values.ts";
export { findWildcards } from "./wildcards.ts";
