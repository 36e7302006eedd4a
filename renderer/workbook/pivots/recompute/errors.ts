/** A pivot table can't be worked out anew; nothing was written. */
export class PivotRecomputeError extends Error {
  override readonly name = "PivotRecomputeError";
}
