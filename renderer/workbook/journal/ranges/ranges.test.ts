import { expect, test } from "vitest";
import { normalizeLinkTarget } from "../link-targets.ts";
import { pairSparklineCells, sparklineGroupRefs } from "./sparkline-ranges.ts";

test("each sparkline shows one row or column of the data", () => {
  const sheets = [
    { id: "s", name: "It's" },
    { id: "t", name: "Other" },
  ];
  const pair = (data: string, location: string) => pairSparklineCells(sheets, "s", data, location).cells;
  expect(pair("B2:D3", "E2:E3")).toEqual([
    { cell: "E2", sourceRef: "'It''s'!B2:D2" },
    { cell: "E3", sourceRef: "'It''s'!B3:D3" },
  ]);
  expect(pair("b2:c4", "B9:C9").map(({ sourceRef }) => sourceRef)).toEqual(["'It''s'!B2:B4", "'It''s'!C2:C4"]);
  expect(pair("A1:AX1", "A2")).toHaveLength(1);
  for (const [data, location] of [
    ["B2:D3", "E2:E4"],
    ["B2:D3", "D2:D3"],
    ["Other!B2:D3", "E2:E3"],
    ["A1:A201", "B1:B201"],
    ["nothing", "E2"],
  ] as const)
    expect(() => pair(data, location)).toThrow();
  expect(sparklineGroupRefs([{ cells: [...pair("B2:D3", "E2:E3")] }])).toEqual({
    dataRef: "B2:D3",
    locationRef: "E2:E3",
  });
});

test.each([
  ["https://a.example/x?y", "https://a.example/x?y"],
  ["www.a.example", "https://www.a.example"],
  ["ann@a.example", "mailto:ann@a.example"],
  ["'My data'!$b$2", "#'My data'!B2"],
  ["javascript:alert(1)", undefined],
  ["just text", undefined],
])("%s leads to %s", (text, target) => {
  expect(normalizeLinkTarget(text)).toBe(target);
});
