/** Calculates how the rows and columns of a chart's data change when some are added or removed. */

/**
 * A row or column of the new data. If neither field is changed, everything about it stays, including what a grid of
 * texts and numbers can't express.
 */
interface ChartLine {
  /** The line's earlier position. Undefined for a new one. */
  readonly from?: number;
  /** The new text. Undefined to keep it. */
  readonly text?: string;
}

/** `from` is its position. */
export type CategoryChange = ChartLine;

/** `from` is the series' `c:idx`. */
export interface SeriesChange extends ChartLine {
  /** The values by new category; undefined where the value stays, and null for a gap. */
  readonly values: readonly (number | null | undefined)[];
}

export interface ChartReshape {
  readonly categories: readonly CategoryChange[];
  readonly series: readonly SeriesChange[];
}
