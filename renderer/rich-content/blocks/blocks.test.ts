import { expect, test } from "vitest";
import { formatChoiceReply, groupInteractiveBlocks } from "./choices.ts";
import { pairDiffLines, parseUnifiedDiff } from "./diff.ts";
import { RichFenceSchema } from "./records.ts";

test("a diff keeps lines that look like file headers, and pairs removed with added ones", () => {
  const [file, other] = parseUnifiedDiff(
    [
      "diff --git a/old.sql b/new.sql\nindex 1..2\n--- a/old.sql\n+++ b/new.sql",
      "@@ -4,3 +7,4 @@ view\n same\n--- comment\n-b\n+++ b/count\n+B\n+C\n-d\n\\ No newline at end of file",
      "diff --git a/x b/x\nnew file mode 100644\n",
    ].join("\n"),
  );
  expect([file!.path, other]).toEqual(["new.sql", { path: "x", hunks: [] }]);
  const rows = pairDiffLines(file!.hunks[0]!.lines);
  expect(rows.map(({ left, right }) => [left?.oldLine, left?.content, right?.newLine, right?.content])).toEqual([
    [undefined, " view", undefined, " view"],
    [4, "same", 7, "same"],
    [5, "-- comment", 8, "++ b/count"],
    [6, "b", 9, "B"],
    [undefined, undefined, 10, "C"],
    [7, "d", undefined, undefined],
  ]);
});

test("questions are grouped by their id, or as neighbours", () => {
  const ask = (id: string, groupId?: string) => ({ id, kind: "interactive", groupId });
  const given = [ask("a", "g"), { id: "b", kind: "checklist" }, ask("c"), ask("d", "g"), ask("e"), ask("f")];
  const items = groupInteractiveBlocks(RichFenceSchema.parse({ v: 1, blocks: given }).blocks);
  expect(items.map((item) => ("grouped" in item ? item.blocks.map(({ id }) => id).join("+") : item.id))).toEqual([
    "a+d",
    "b",
    "c",
    "e+f",
  ]);
});

const options = [
  { id: "a", label: "甲", emoji: "🍎" },
  { id: "b", label: "$&乙" },
];

test.each([
  ["confirm", undefined, { selected: ["__confirm__"], note: "尽快" }, "确认 — 尽快"],
  ["confirm", undefined, { selected: ["a"] }, "取消"],
  ["multi-select", undefined, { selected: ["b", "x", "a"], note: "注" }, "我选了：$&乙, 🍎 甲（注）"],
  ["select", "用 {selection} 吧", { selected: ["b"], note: "注" }, "用 $&乙 吧"],
  ["select", "用 {selection} 吧", { selected: ["a"], freeText: "红的", note: "注" }, "🍎 甲：红的（注）"],
] as const)("the reply to %s with %s and %j", (interactiveType, messageTemplate, answer, reply) => {
  expect(formatChoiceReply({ interactiveType, options, messageTemplate }, answer)).toBe(reply);
});
