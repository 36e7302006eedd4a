/** Parses the displayed lines of issues. Later steps only have these lines, to which the tools have added the page. */
import { TRUNCATION_SENTINEL } from "./display.ts";
import { MINOR_MARK, WARNING_MARK } from "./issue.ts";

const PAGE_PREFIX = /^(?:page \d+|P\d+ \(index \d+\)): /;
const MINOR_TRUNCATION_RE = /^… \+(\d+) more minor:/;

export interface AuditLine {
  readonly line: string;
  readonly grade: "normal" | "minor" | "warning" | "summary" | "minor-summary";
  /** The line's page prefix, or an empty string. */
  readonly page: string;
  /** The line's text without the prefix and the mark of a minor issue. */
  readonly text: string;
  /** The number of minor issues that the line replaces. */
  readonly minorCount: number;
}

export function classifyIssue(line: string): AuditLine {
  const unmarked = withoutMinorMark(line);
  const page = PAGE_PREFIX.exec(unmarked)?.[0] ?? "";
  const text = withoutMinorMark(unmarked.slice(page.length));
  const graded = (grade: AuditLine["grade"], minorCount = 0) => ({ line, grade, page, text, minorCount });
  const hiddenMinor = MINOR_TRUNCATION_RE.exec(text)?.[1];
  if (hiddenMinor) return graded("minor-summary", Number(hiddenMinor));
  if (text.startsWith(TRUNCATION_SENTINEL)) return graded("summary");
  if (text.startsWith(WARNING_MARK)) return graded("warning");
  return line === page + text ? graded("normal") : graded("minor", 1);
}

function withoutMinorMark(text: string): string {
  return text.startsWith(MINOR_MARK) ? text.slice(MINOR_MARK.length) : text;
}
