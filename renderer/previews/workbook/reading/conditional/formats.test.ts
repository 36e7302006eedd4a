import { describe, expect, it, test } from "vitest";
import { AVERAGE_RULES } from "../../../../../xlsx-runtime/testing/average-rules.ts";
import { mainXml, smallWorkbook } from "../../../../../xlsx-runtime/testing/small-workbook.ts";
import type { CellLook, PreviewRow } from "../../protocol.ts";
import { rowXml } from "../../testing/budget.ts";
import { previewedGrid } from "../../testing/previewed.ts";

const STYLES = mainXml(
  "styleSheet",
  `<cellXfs><xf/></cellXfs><dxfs>
    <dxf><fill><patternFill><bgColor rgb="FFFF0000"/></patternFill></fill></dxf>
    <dxf><font><b/></font><fill><patternFill><bgColor rgb="FF00FF00"/></patternFill></fill></dxf></dxfs>`,
);

type Values = readonly (string | number | null)[];

/** Returns the formats of the cells in a column with these rules. */
async function looksUnder(rules: string, values: Values, sqref = `A1:A${values.length}`) {
  const rows = values.map((value, at) => rowXml(at + 1, [value, at + 1]));
  const after = `<conditionalFormatting sqref="${sqref}">${rules}</conditionalFormatting>`;
  const styles = { kind: "styles", path: "xl/styles.xml", content: STYLES };
  const { sheets, looks } = await previewedGrid(smallWorkbook([{ rows: rows.join(""), after }], { parts: [styles] }));
  const shown: PreviewRow[] = JSON.parse(sheets[0]?.blocks[0] ?? "[]");
  return shown.map((row): CellLook => looks[row.find(({ c }) => c === 0)?.s ?? -1] ?? {});
}

const rule = (type: string, attributes = "", formulas: readonly string[] = []) =>
  `<cfRule type="${type}" dxfId="0" priority="1" ${attributes}>${formulas.map((one) => `<formula>${one}</formula>`).join("")}</cfRule>`;

async function redRows(xml: string, values: Values) {
  const looks = await looksUnder(xml, values);
  return looks.flatMap(({ backgroundColor }, at) => (backgroundColor === "#FF0000" ? [at + 1] : []));
}

const NUMBERS = [10, 20, 20, 40, null, "东区"];

test.each<[what: string, rule: string, rows: number[]]>([
  ["above a number", rule("cellIs", 'operator="greaterThan"', ["15"]), [2, 3, 4, 6]],
  ["below a number, where an empty cell counts as 0", rule("cellIs", 'operator="lessThan"', ["15"]), [1, 5]],
  ["between the values of two cells", rule("cellIs", 'operator="between"', ["$A$4", "$A$2"]), [2, 3, 4]],
  ["a text", rule("cellIs", 'operator="equal"', ['"东区"']), [6]],
  ["a part of a text", rule("containsText", 'operator="containsText" text="东"'), [6]],
  ["a formula from each cell's own place", rule("expression", "", ["AND(B1&gt;2,B1&lt;6)"]), [3, 4, 5]],
  ["every other row", rule("expression", "", ["MOD(ROW(),2)=0"]), [2, 4, 6]],
  ["repeated", rule("duplicateValues"), [2, 3]],
  ["no repeated", rule("uniqueValues"), [1, 4, 6]],
  ["the largest two", rule("top10", 'rank="2"'), [2, 3, 4]],
  ["the smallest half", rule("top10", 'rank="50" percent="1" bottom="1"'), [1, 2, 3]],
  ["empty", rule("containsBlanks"), [5]],
])("a format for %s values", async (_, xml, rows) => {
  expect(await redRows(xml, NUMBERS)).toEqual(rows);
});

test.each(AVERAGE_RULES)("a format for values beside their average: %s %j", async (attributes, values, rows) => {
  expect(await redRows(rule("aboveAverage", attributes), values)).toEqual(rows);
});

it("applies the rule with the highest priority, and none after one with stopIfTrue", async () => {
  const over = (limit: number, priority: number, dxf: number, stop = "") =>
    `<cfRule type="cellIs" operator="greaterThan" priority="${priority}" dxfId="${dxf}" ${stop}><formula>${limit}</formula></cfRule>`;
  expect(await looksUnder(over(1, 2, 1) + over(5, 1, 0), [3, 9])).toMatchObject([
    { backgroundColor: "#00FF00", fontWeight: "bold" },
    { backgroundColor: "#FF0000", fontWeight: "bold" },
  ]);
  const [, stopped] = await looksUnder(over(1, 2, 1) + over(5, 1, 0, 'stopIfTrue="1"'), [3, 9]);
  expect(stopped).toMatchObject({ backgroundColor: "#FF0000" });
  expect(stopped?.fontWeight).toBeUndefined();
});

describe("scales", () => {
  const cfvo = (type: string, value = "") => `<cfvo type="${type}" val="${value}"/>`;
  const colors = (...list: readonly string[]) => list.map((rgb) => `<color rgb="FF${rgb}"/>`).join("");

  it("colours values by a scale of three colours", async () => {
    const steps = cfvo("min") + cfvo("percentile", "50") + cfvo("max") + colors("000000", "808080", "FFFFFF");
    const looks = await looksUnder(
      `<cfRule type="colorScale" priority="1"><colorScale>${steps}</colorScale></cfRule>`,
      [...[0, 10, 15, 20, 100], "x"],
    );
    expect(looks.map(({ backgroundColor }) => backgroundColor)).toEqual([
      ...["#000000", "#565656", "#808080", "#888888", "#FFFFFF"],
      undefined,
    ]);
  });

  it("draws data bars and icons by the values", async () => {
    const bar = `<cfRule type="dataBar" priority="1"><dataBar>${cfvo("num", "0")}${cfvo("num", "100")}${colors("0000FF")}</dataBar></cfRule>`;
    const bars = await looksUnder(bar, [0, 50, 100]);
    expect(bars.map(({ backgroundImage }) => /([\d.]+)%\)$/.exec(backgroundImage ?? "")?.[1])).toEqual([
      "10",
      "50",
      "90",
    ]);
    const steps = cfvo("percent", "0") + cfvo("percent", "33") + cfvo("percent", "67");
    const icons = (attributes: string) =>
      looksUnder(
        `<cfRule type="iconSet" priority="1"><iconSet iconSet="3TrafficLights1" ${attributes}>${steps}</iconSet></cfRule>`,
        [0, 50, 100],
      );
    const [plain, reversed] = [await icons(""), await icons('reverse="1"')];
    expect(new Set(plain.map(({ backgroundImage }) => backgroundImage)).size).toBe(3);
    expect(reversed.map(({ backgroundImage }) => backgroundImage)).toEqual(
      plain.map(({ backgroundImage }) => backgroundImage).reverse(),
    );
  });
});
