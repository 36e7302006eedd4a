/** Finds elements outside of the slide, and frames that are too small to show anything. */
import type { PxRect } from "../../render/index.ts";
import { type Edge, overshoots } from "../rectangles.ts";
import { sizeInPx } from "../wording.ts";
import type { AuditEntry } from "./entries.ts";
import { type AuditIssue, minorIssue, normalIssue, pastEdges } from "./issue.ts";

export const EDGE_TOLERANCE_PX = 8;
const MINOR_EDGE_PX = 40;
const COLLAPSED_PX = 0.5;
const CLOCKWISE: readonly Edge[] = ["left", "top", "right", "bottom"];

export function collapsedIssues(entry: AuditEntry): AuditIssue[] {
  if (!entry.text || Math.min(entry.w, entry.h) > COLLAPSED_PX) return [];
  return [
    normalIssue("oob", `Collapsed: ${entry.label} carries text in a ${sizeInPx(entry)} box, so it renders nothing`),
  ];
}

export function outOfBoundsIssues(entry: AuditEntry, page: PxRect): AuditIssue[] {
  const amounts = overshoots(entry, page);
  const edges = CLOCKWISE.filter((edge) => amounts[edge] > EDGE_TOLERANCE_PX);
  if (edges.length === 0) return [];
  const graded = edges.every((edge) => Math.round(amounts[edge]) <= MINOR_EDGE_PX) ? minorIssue : normalIssue;
  return [graded("oob", `Out of bounds: ${entry.label} ${pastEdges(edges, amounts)}`)];
}
