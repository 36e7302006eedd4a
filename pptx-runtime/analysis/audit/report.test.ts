import { expect, test } from "vitest";
import { diffAuditIssues, formatAudit, formatAuditDelta } from "../index.ts";
import { displayLayoutIssues, readMinorLimits } from "./display.ts";
import { minorIssue, normalIssue } from "./issue.ts";

const times = <Item>(count: number, make: (index: number) => Item) =>
  Array.from({ length: count }, (_, index) => make(index));
const overlap = (size: string, words = "Sales", page = "P1 (index 0): ") =>
  `${page}Overlap: e_2"${words}" and e_3(picture) intersect by ${size}px`;
const faint = (colors: string, contrast: number) =>
  `P1 (index 0): Low contrast: e_2(chart) text (x 2–733) is drawn ${colors} beneath it, contrast ${contrast}:1`;

test("the audit's text lists at most 12 issues and 8 minor ones, and counts the others", () => {
  const issues = [
    ...times(13, (n) => normalIssue("overflow", `N${n}`)),
    ...times(10, (n) => minorIssue("oob", `M${n}`)),
  ];
  const lines = formatAudit(displayLayoutIssues({ issues, warnings: ["[warning] W"] }, readMinorLimits({}))).split(
    "\n",
  );
  expect(lines).toEqual([
    "",
    "<layout-audit>⚠️ Found 12 issue(s):",
    ...times(12, (n) => `- N${n}`),
    "… +1 more (0 out-of-bounds, 1 overflow, 0 overlap)",
    "Minor: 10",
    ...times(8, (n) => `- [minor] M${n}`),
    "… +2 more minor: M8; M9",
    "Warnings: 1 (non-blocking)",
    "- [warning] W",
    "</layout-audit>",
  ]);
});

test.each([
  ["0", "0", ["… +2 more minor: …"]],
  ["1x", "-1", ["[minor] A", "… +1 more minor: B"]],
  ["abc", "", ["[minor] A", "[minor] B"]],
])("minor audit issues within the limits %j and %j", (PPTX_AUDIT_MINOR_MAX, PPTX_AUDIT_MINOR_ENUM_CHARS, lines) => {
  const issues = [minorIssue("oob", "A"), minorIssue("oob", "B")];
  expect(
    displayLayoutIssues(
      { issues, warnings: [] },
      readMinorLimits({ PPTX_AUDIT_MINOR_MAX, PPTX_AUDIT_MINOR_ENUM_CHARS }),
    ),
  ).toEqual(lines);
});

test("an audit that has only warnings says that the page has passed", () => {
  expect(formatAudit([])).toMatch(/^\n<layout-audit>✅ Passed: .*<\/layout-audit>$/);
  expect(formatAudit(["page 2: [warning] W"])).toMatch(/✅ Passed: .*\nWarnings: 1/);
});

test.each([
  ["preExisting", overlap("12×30"), overlap("13×31")],
  ["preExisting", overlap("12×30"), overlap("12×30", 'f(x) "at" 99px')],
  ["preExisting", `[minor] ${overlap("12×30")}`, overlap("12×30").replace(": ", ": [minor] ")],
  ["worsened", overlap("12×30"), overlap("15×30")],
  ["improved", overlap("15×30"), overlap("12×30")],
  ["preExisting", faint("#C7D2E8 on #4CC9F0", 1.3), faint("#C7D2E8 on #4CC8F0", 1.2)],
  ["worsened", faint("#C7D2E8 on #4CC9F0", 1.3), faint("#C7D2E8 on #FFD166", 1.1)],
  ["worsened", faint("#C7D2E8 on #4CC9F0", 1.3), faint("#FFFFFF on #FFD166", 1.4)],
  ["improved", faint("#C7D2E8 on #4CC9F0", 1.1), faint("#C7D2E8 on #7B6CF6", 1.4)],
  ["introduced", overlap("12×30"), overlap("12×30", "Sales", "P2 (index 1): ")],
  ["introduced", overlap("12×30"), overlap("12×30").replace("e_3", "e_4")],
  ["introduced", `[minor] ${overlap("12×30")}`, overlap("12×30")],
  [
    "introduced",
    "Out of bounds: e_2(shape) 50px past the left edge",
    "Out of bounds: e_2(shape) 50px past the top edge",
  ],
  [
    "introduced",
    'Out of bounds: e_2"Sales" 50px past the left edge',
    'Out of bounds: e_3"Sales" 50px past the left edge',
  ],
  ["uncompared", "page could not be rendered", "page could not be rendered"],
] as const)("diffAuditIssues finds %s: %s, then %s", (verdict, before, after) => {
  expect(diffAuditIssues([before], [after, "[warning] W"])).toEqual({
    introduced: [],
    preExisting: [],
    worsened: [],
    improved: [],
    uncompared: [],
    [verdict]: [after],
  });
});

test("formatAuditDelta says which issues a change has caused, or that this can't be known", () => {
  const block = (before: string[], after: string[]) => formatAuditDelta(diffAuditIssues(before, after));
  const old = overlap("12×30");
  expect(block([old], [old])).toMatch(
    /no new layout issues\. 1 pre-existing finding\(s\) on .*\n→ Nothing here needs repair/,
  );
  expect(block([], ["… +3 more (…)"])).toContain("⚠️ Inconclusive");
  const crowded = block([old], [`[minor] ${old}`, ...times(14, () => old)]);
  expect(crowded).toContain("introduced 13 new issue(s) and worsened 0 existing");
  expect(crowded).toMatch(/2 additional findings omitted from display\.\n→ Your change caused these/);
  expect(crowded).not.toContain("[minor]");
  expect(block([], [`[minor] ${old}`])).toMatch(/no issue that must be mended\.\nMinor: 1/);
});
