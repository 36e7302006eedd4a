/** The report of the layout audit, which tools add to their results. */
import { sumOf } from "../../../shared/index.ts";
import { joinPresent } from "../wording.ts";
import { type AuditLine, classifyIssue } from "./lines.ts";

const PASSED = "✅ Passed: no overlap/out-of-bounds/text overflow.";
const ONLY_MINOR = "✅ No issue that must be mended.";
const YOURS_TO_FIX = "→ Your change caused these. Findings outside this list are not yours to fix.";

interface AuditWording {
  /** The headline of a list of issues that one change has caused. */
  readonly headline?: string;
  readonly note?: string;
}

export function auditBlock(lines: readonly (string | false | undefined)[]): string {
  return `\n<layout-audit>${joinPresent("\n", lines)}\n</layout-audit>`;
}

export function formatAudit(
  lines: readonly string[],
  closingLine?: string,
  { headline, note }: AuditWording = {},
): string {
  if (lines.length === 0) return `\n<layout-audit>${PASSED}</layout-audit>`;
  const classified = lines.map(classifyIssue);
  const graded = (wanted: AuditLine["grade"]) =>
    classified.filter(({ grade }) => grade === wanted).map(({ line }) => line);
  const listed = (grade: AuditLine["grade"]) => graded(grade).map((line) => `- ${line}`);
  const [normal, warnings] = [listed("normal"), listed("warning")];
  const minorTotal = sumOf(classified.map(({ minorCount }) => minorCount));
  return auditBlock([
    headline ?? headlineFor(normal.length, warnings.length === lines.length, graded("summary").length > 0),
    ...normal,
    ...graded("summary"),
    minorTotal > 0 && `Minor: ${minorTotal}`,
    ...listed("minor"),
    ...graded("minor-summary"),
    warnings.length > 0 && `Warnings: ${warnings.length} (non-blocking)`,
    ...warnings,
    note,
    closingLine ?? (headline && YOURS_TO_FIX),
  ]);
}

/** The report for the editor's AI panel. It lists all issues in the same way, and asks for an immediate repair. */
export function formatPanelAudit(issues: readonly string[]): string {
  if (issues.length === 0) return formatAudit([]);
  return auditBlock([
    foundHeadline(issues.length),
    ...issues.map((issue) => `- ${issue}`),
    "→ Immediately write another execute_slide_script to fix these issues. Do not ask the user and do not declare " +
      "the work complete. Compute from els, which reflects the positions after the last apply. Stop after at most " +
      "2 fix attempts, and then tell the user honestly what remains.",
  ]);
}

function headlineFor(count: number, isClean: boolean, hidesMore: boolean): string {
  if (isClean) return PASSED;
  return count > 0 || hidesMore ? foundHeadline(count) : ONLY_MINOR;
}

function foundHeadline(count: number): string {
  return `⚠️ Found ${count} issue(s):`;
}
