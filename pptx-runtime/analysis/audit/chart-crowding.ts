/** Finds overlapping labels in charts. */
import { roundTo, sumOf } from "../../../shared/index.ts";
import type { ChartLabel } from "../../render/index.ts";
import { isBlank } from "../../render/portable.ts";
import { pairsOf } from "../tally.ts";
import { sizeInPx } from "../wording.ts";
import type { AuditEntry } from "./entries.ts";
import { type AuditIssue, minorIssue } from "./issue.ts";

/** The minimum overlap of two labels that makes them unreadable, relative to the narrower one. */
const CHART_LABEL_OVERLAP = 0.25;
const STACK_MIN_GAP_EM = 0.85;
const SAME_COLUMN_PX = 4;
const SAME_ROW_EM = 0.3;
/** The height of digits in ems. Labels of neighbouring bars overlap if they are closer than this. */
const CROSSING_EM = 0.7;
const SHOWN_NOTES = 3;
/** The characters after this one are taken to be full-width. */
const LAST_NARROW_CHARACTER = "\u2E80";

type SizedLabel = ChartLabel & { readonly width: number };

export function chartFindings(entry: AuditEntry): AuditIssue[] {
  if (entry.node.type !== "chart") return [];
  const labels = entry.node.labels
    .filter(({ text, rotationDeg }) => !isBlank(text) && !rotationDeg)
    .map((label) => ({ ...label, width: labelWidth(label) }));
  const shown: string[] = [];
  let hidden = 0;
  for (const [a, b] of pairsOf(labels)) {
    const note = crowding(a, b);
    if (note && shown.length < SHOWN_NOTES) shown.push(note);
    else if (note) hidden++;
  }
  if (shown.length === 0) return [];
  const notes = shown.join("; ") + (hidden > 0 ? `; +${hidden} more` : "");
  return [minorIssue("overlap", `Chart crowding: ${entry.label} labels at ${sizeInPx(entry)}: ${notes}`)];
}

/** An estimate: the tree holds no widths for a chart's labels. */
function labelWidth({ text, fontSizePx }: ChartLabel): number {
  const ems = Array.from(text, (char) => (char > LAST_NARROW_CHARACTER ? 1 : char === " " ? 0.3 : 0.56));
  return sumOf(ems) * fontSizePx;
}

function crowding(a: SizedLabel, b: SizedLabel): string | undefined {
  const size = Math.max(a.fontSizePx, b.fontSizePx);
  const apart = Math.abs(a.y - b.y);
  const isColumn = Math.min(Math.abs(a.x - b.x), Math.abs(a.x + a.width - b.x - b.width)) < SAME_COLUMN_PX;
  if (apart < (isColumn ? SAME_ROW_EM : CROSSING_EM) * size) {
    const [left, right] = a.x <= b.x ? [a, b] : [b, a];
    const overlap = left.x + left.width - right.x;
    const isCrowded = overlap > CHART_LABEL_OVERLAP * Math.min(a.width, b.width);
    return isCrowded ? `"${left.text}"/"${right.text}" overlap ~${Math.round(overlap)}px` : undefined;
  }
  if (!isColumn || apart >= STACK_MIN_GAP_EM * size) return undefined;
  return `"${a.text}"/"${b.text}" ${roundTo(apart, 1).toFixed(1)}px apart at ${Math.round(size)}px`;
}
