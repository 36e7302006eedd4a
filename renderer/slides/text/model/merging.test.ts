import { expect, test } from "vitest";
import { changesBeside, replacedLines } from "./merging.ts";

const HELD = ["task", "date 2025", "bring", "end"];

test.each([
  [
    "a reworded line above",
    "task|date 2025|bring a leaf|end",
    "task|date 2026|bring|end",
    "task|date 2026|bring a leaf|end",
  ],
  [
    "lines on both sides of a typed one",
    "task|date 2025|bring|new|end",
    "Task|date 2026|bring|END|more",
    "Task|date 2026|bring|new|END|more",
  ],
  ["a line removed above", "task|date 2025|bring a leaf|end", "date 2025|bring|end", "date 2025|bring a leaf|end"],
  [
    "a line added above",
    "task|date 2025|bring a leaf|end",
    "task|first|date 2025|bring|end",
    "task|first|date 2025|bring a leaf|end",
  ],
  [
    "the typed line itself",
    "task|date 2025|bring a leaf|end",
    "task|date 2026|bring it|end",
    "task|date 2026|bring a leaf|end",
  ],
  ["a line that was removed here", "task|bring|end", "task|date 2026|bring|END", "task|bring|END"],
  [
    "lines around the typed one, which others still had as it was",
    "task|date 2025|bring a leaf|end",
    "Task|date 2026|BRING|END|more",
    "Task|date 2026|bring a leaf|END|more",
  ],
  ["nothing", "task|date 2025|bring|end|new", "task|date 2025|bring|end", "task|date 2025|bring|end|new"],
])("a text that is being typed is merged with %s", (_, typed, changed, expected) => {
  const [own, others] = [typed.split("|"), changed.split("|")];
  const merged = [...own];
  for (const { from, to, newFrom, newTo } of changesBeside(replacedLines(HELD, own), replacedLines(HELD, others)))
    merged.splice(from, to - from, ...others.slice(newFrom, newTo));
  expect(merged).toEqual(expected.split("|"));
});
