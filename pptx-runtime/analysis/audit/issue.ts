/** An issue of the audit, and the marks for its severity in its text. */
import type { Edge } from "../rectangles.ts";

/** The groups of issues, in the order of the report. */
export const BUCKETS = ["oob", "overflow", "overlap"] as const;
export type Bucket = (typeof BUCKETS)[number];

export const MINOR_MARK = "[minor] ";
export const WARNING_MARK = "[warning] ";

export const EDGES: readonly Edge[] = ["left", "right", "top", "bottom"];

export interface AuditIssue {
  readonly text: string;
  readonly bucket: Bucket;
  readonly minor: boolean;
}

export interface LayoutFindings {
  readonly issues: AuditIssue[];
  /** Issues that never block. */
  readonly warnings: string[];
}

export function normalIssue(bucket: Bucket, text: string): AuditIssue {
  return { text, bucket, minor: false };
}

export function minorIssue(bucket: Bucket, text: string): AuditIssue {
  return { text: MINOR_MARK + text, bucket, minor: true };
}

/** `whose` follows each edge, as in " of its content box". */
export function pastEdges(edges: readonly Edge[], amounts: Record<Edge, number>, whose = ""): string {
  return edges.map((edge) => `${Math.round(amounts[edge])}px past the ${edge} edge${whose}`).join(", ");
}
