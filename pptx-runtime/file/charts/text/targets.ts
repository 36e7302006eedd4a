/** The names that agents and views use to refer to the texts of a chart. */

export const CHART_TEXT_FIELDS = ["title", "axisTitle", "seriesName", "category", "dataLabel", "pointLabel"] as const;

export interface ChartTextTarget {
  readonly field: (typeof CHART_TEXT_FIELDS)[number];
  /** The series' `c:idx`, not its position. */
  readonly seriesIndex?: number;
  readonly pointIndex?: number;
  readonly axisId?: string;
}

export interface ChartTextItem extends ChartTextTarget {
  readonly text: string;
  readonly editable: boolean;
  /** Why the text can't be edited. */
  readonly reason?: string;
  /** A warning if an edit only has a limited effect. */
  readonly warning?: string;
}

export interface ChartTextEdit extends ChartTextTarget {
  /** The new text; "\n" separates paragraphs. */
  readonly replace: string;
}

export interface ChartTextEditResult {
  readonly warnings: string[];
  /** The targets that were set, with the other cached copies of their cells. */
  readonly affectedText: ChartTextTarget[];
}

export const ONLY_CLASSIC_CHARTS = "Only classic chart XML text is currently editable.";

/** Identifies a target in comparisons and in messages. */
export function chartTextKey({ field, seriesIndex, pointIndex, axisId }: ChartTextTarget): string {
  return JSON.stringify([field, seriesIndex ?? null, pointIndex ?? null, axisId ?? null]);
}
