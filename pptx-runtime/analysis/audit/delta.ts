/** Compares two audits of the same pages, so that an agent only gets the issues that its change has caused. */
import { groupBy } from "../../../shared/index.ts";
import { joinPresent } from "../wording.ts";
import { MAX_ISSUES } from "./display.ts";
import { classifyIssue } from "./lines.ts";
import { auditBlock, formatAudit } from "./report.ts";

/** The kinds of findings that can be compared between audits, by their first words. */
const AUDIT_ISSUE_KINDS = Object.entries({
  "Out of bounds:": "oob",
  "Words off the page:": "off-page",
  "Text overflow:": "overflow",
  "Broken word:": "broken-word",
  "Overlap:": "overlap",
  "Collapsed:": "collapsed",
  "Covered:": "covered",
  "Outline crossing:": "outline-crossing",
  "Shape escape:": "shape-escape",
  "Low contrast:": "low-contrast",
  "Chart crowding:": "chart-crowding",
  "Sparse card:": "sparse-card",
  "Top-anchored text:": "top-anchored",
});

/** An id and its type, or an id and a preview, which may hold quotes of its own. */
const LABEL = /([A-Za-z_][\w-]*)(?:"[^\n]{1,19}?"(?=$| [a-z[(]| \d+px past |'s |, leaving )|\([a-z-]+\))/g;
const RAW = "raw|";
const NOTHING_TO_REPAIR = "→ Nothing here needs repair; continue with the request.";
const NOISE_PX = 2;
const NOISE_CONTRAST = 0.15;
/** Matches the colour of a text and its contrast. */
const FAINT = /is drawn (#\w+) on .*contrast ([\d.]+):1/;

export interface AuditDelta {
  readonly introduced: string[];
  readonly preExisting: string[];
  readonly worsened: string[];
  readonly improved: string[];
  readonly uncompared: string[];
  /** Issues of an earlier change by the same agent that are still open. */
  readonly stillOpen?: string[];
}

type Verdict = Exclude<keyof AuditDelta, "stillOpen">;

/** A key that is the same for two lines about the same fault, whatever its size and the elements' texts. */
export function auditIssueSignature(line: string): string {
  const { grade, page, text } = classifyIssue(line);
  const kind = AUDIT_ISSUE_KINDS.find(([prefix]) => text.startsWith(prefix))?.[1];
  if (!kind) return RAW + text;
  const ids = Array.from(text.matchAll(LABEL), ([label, id = ""]) =>
    isPassing(id) ? label.slice(id.length) : id,
  ).sort();
  const edges = Array.from(text.matchAll(/past the (left|right|top|bottom) edge/g), ([, edge]) => edge).sort();
  if (text.includes("past the bottom edge of the slide")) edges.push("slide-bottom");
  return [kind, grade, ids.join(","), edges.join(","), page].join("|");
}

/** The ids of the elements that a finding is about. */
export function elementsNamed(line: string): string[] {
  return Array.from(classifyIssue(line).text.matchAll(LABEL), ([, id = ""]) => id);
}

/**
 * Tells whether an id is temporary. Shapes of a diagram, for example, get new ones whenever their slide is parsed
 * again.
 */
function isPassing(id: string): boolean {
  return !id.startsWith("e_");
}

export function diffAuditIssues(before: readonly string[], after: readonly string[]): AuditDelta {
  const delta: Record<Verdict, string[]> = {
    introduced: [],
    preExisting: [],
    worsened: [],
    improved: [],
    uncompared: [],
  };
  const unmatched = groupBy(before, auditIssueSignature);
  for (const line of after) {
    if (classifyIssue(line).grade === "warning") continue;
    const signature = auditIssueSignature(line);
    delta[signature.startsWith(RAW) ? "uncompared" : change(unmatched.get(signature)?.shift(), line)].push(line);
  }
  return delta;
}

export function formatAuditDelta(delta: AuditDelta): string {
  const { introduced, worsened, uncompared, stillOpen = [] } = delta;
  const context = contextOf(delta);
  const open = stillOpen.length > 0 && [
    `⚠️ ${stillOpen.length} finding(s) from your earlier changes are still open, and yours to mend:`,
    ...stillOpen.slice(0, MAX_ISSUES).map((line) => `- ${line}`),
  ];
  const isMinor = (line: string) => classifyIssue(line).grade === "minor";
  const actionable = [...introduced, ...worsened].sort((a, b) => Number(isMinor(a)) - Number(isMinor(b)));
  if (actionable.length === 0 && uncompared.length > 0) {
    return auditBlock([
      `⚠️ Inconclusive: not all findings could be compared. ${context}`,
      "→ Complete the missing comparison before declaring layout verified.",
    ]);
  }
  if (actionable.length === 0 && open) {
    return auditBlock([joinPresent(" ", ["✅ This change introduced no new layout issues.", context]), ...open]);
  }
  if (actionable.length === 0) {
    return auditBlock([
      joinPresent(" ", ["✅ This change introduced no new layout issues.", context]),
      NOTHING_TO_REPAIR,
    ]);
  }
  const [newCount, worseCount] = [introduced, worsened].map((lines) => lines.filter((line) => !isMinor(line)).length);
  const omitted = actionable.length - MAX_ISSUES;
  const isHarmless = !newCount && !worseCount;
  return formatAudit(actionable.slice(0, MAX_ISSUES), isHarmless && !open ? NOTHING_TO_REPAIR : undefined, {
    headline: isHarmless
      ? "✅ This change introduced no issue that must be mended."
      : `⚠️ This change introduced ${newCount} new issue(s) and worsened ${worseCount} existing issue(s):`,
    note: joinPresent("\n", [
      joinPresent(" ", [context, omitted > 0 && `${omitted} additional findings omitted from display.`]),
      ...(open || []),
    ]),
  });
}

function change(before: string | undefined, after: string): Verdict {
  if (before === undefined) return "introduced";
  const [wasFaint, isFaint] = [FAINT.exec(before), FAINT.exec(after)];
  if (wasFaint && isFaint) {
    const gain = Number(isFaint[2]) - Number(wasFaint[2]);
    // A new colour that can't be read either is the fault of whoever chose it.
    if (gain < -NOISE_CONTRAST || wasFaint[1] !== isFaint[1]) return "worsened";
    return gain > NOISE_CONTRAST ? "improved" : "preExisting";
  }
  const [old, now] = [measurements(before), measurements(after)];
  if (now.some((value, at) => value - (old[at] ?? 0) > NOISE_PX)) return "worsened";
  return now.some((value, at) => (old[at] ?? value) - value > NOISE_PX) ? "improved" : "preExisting";
}

function measurements(line: string): number[] {
  return Array.from(line.replace(LABEL, "").matchAll(/\d+(?=(?:×\d+)?px)/g), ([digits]) => Number(digits));
}

function contextOf({ preExisting, improved, uncompared }: AuditDelta): string {
  return joinPresent(" ", [
    preExisting.length > 0 &&
      `${preExisting.length} pre-existing finding(s) on the touched page(s) are unchanged and were not caused by this edit — leave them alone unless the user asked for them.`,
    improved.length > 0 && `${improved.length} pre-existing finding(s) improved.`,
    uncompared.length > 0 &&
      `Some pages report more findings than the audit shows, so they could not be attributed to this change: ${uncompared.join(" ")} Run check_layout on those pages if the request covers their existing state.`,
  ]);
}
