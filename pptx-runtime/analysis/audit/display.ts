/**
 * Lists the issues of a page as lines of text. Their number is limited, so that crowded pages don't produce too many.
 */
import type { RenderSlide } from "../../render/index.ts";
import { collectSlideLayoutIssues } from "./collect.ts";
import { type AuditIssue, type Bucket, type LayoutFindings, MINOR_MARK } from "./issue.ts";
import type { PaintPage } from "./painted-ground.ts";

export const MAX_ISSUES = 12;
/** The beginning of a line that replaces several issues. */
export const TRUNCATION_SENTINEL = "… +";

interface MinorLimits {
  /** The number of minor issues that are listed separately. */
  readonly listed: number;
  /** The maximum length of the line that enumerates all others. */
  readonly enumerationChars: number;
}

export function readMinorLimits(env: Readonly<Record<string, string | undefined>>): MinorLimits {
  const read = (name: string, fallback: number) => {
    const value = Number.parseInt(env[name] ?? "", 10);
    return value >= 0 ? value : fallback;
  };
  return { listed: read("PPTX_AUDIT_MINOR_MAX", 8), enumerationChars: read("PPTX_AUDIT_MINOR_ENUM_CHARS", 2000) };
}

/** In a browser, there is no environment, so the defaults are used. */
const MINOR_LIMITS = readMinorLimits(globalThis.process?.env ?? {});

/** With `complete`, there are no limits. This is necessary for comparing two audits. */
export function auditSlideLayout(
  slide: RenderSlide,
  { complete = false, paint }: { readonly complete?: boolean; readonly paint?: PaintPage } = {},
): string[] {
  const findings = collectSlideLayoutIssues(slide, paint);
  return complete ? [...textsOf(findings.issues), ...findings.warnings] : displayLayoutIssues(findings);
}

/** The capped lines, and the texts of all normal issues. */
export function auditSlideLayoutResult(slide: RenderSlide, paint?: PaintPage): { display: string[]; issues: string[] } {
  const findings = collectSlideLayoutIssues(slide, paint);
  return { display: displayLayoutIssues(findings), issues: textsOf(findings.issues.filter(({ minor }) => !minor)) };
}

export function displayLayoutIssues({ issues, warnings }: LayoutFindings, limits = MINOR_LIMITS): string[] {
  const capped = (all: AuditIssue[], most: number, summarize: (hidden: AuditIssue[]) => string) => {
    const hidden = all.slice(most);
    const summary = hidden.length > 0 ? [`${TRUNCATION_SENTINEL}${hidden.length} more${summarize(hidden)}`] : [];
    return [...textsOf(all.slice(0, most)), ...summary];
  };
  return [
    ...capped(
      issues.filter(({ minor }) => !minor),
      MAX_ISSUES,
      countByBucket,
    ),
    ...capped(
      issues.filter(({ minor }) => minor),
      limits.listed,
      (hidden) => enumerate(hidden, limits.enumerationChars),
    ),
    ...warnings,
  ];
}

function textsOf(issues: readonly AuditIssue[]): string[] {
  return issues.map(({ text }) => text);
}

function countByBucket(hidden: readonly AuditIssue[]): string {
  const count = (wanted: Bucket) => hidden.filter(({ bucket }) => bucket === wanted).length;
  return ` (${count("oob")} out-of-bounds, ${count("overflow")} overflow, ${count("overlap")} overlap)`;
}

function enumerate(hidden: readonly AuditIssue[], limit: number): string {
  const all = hidden.map(({ text }) => text.slice(MINOR_MARK.length)).join("; ");
  return ` minor: ${all.length > limit ? `${all.slice(0, Math.max(0, limit - 1))}…` : all}`;
}
