import { expect, test } from "vitest";
import { writeZipSync } from "../../ooxml/index.ts";
import { smallWorkbook } from "../testing/small-workbook.ts";
import { openWorkbookBytes } from "./index.ts";
import { extractPowerQueryFormulas } from "./power-queries.ts";

/** Packs queries in the form of the file format: a version, the length of an archive, the archive, and further data. */
function mashupOf(formulas: Readonly<Record<string, string>>): Buffer {
  const packed = writeZipSync(
    Object.entries(formulas).map(([path, text]) => ({ path: `Formulas/${path}`, bytes: Buffer.from(text) })),
  );
  const head = Buffer.alloc(8);
  head.writeUInt32LE(packed.length, 4);
  return Buffer.concat([head, packed, Buffer.alloc(12)]);
}

const SALES =
  'let\n  Source = Csv.Document(File.Contents("a; shared b = 1.csv")),\n  Rows = Table.Skip(Source, 1)\nin\n  Rows';

test.each<[string, Readonly<Record<string, string>>, readonly (readonly [string, string])[]]>([
  [
    "a section",
    { "Section1.m": `section Section1;\n\nshared 销售_2026 = ${SALES};\n\nshared #"客户 ""A""" = 2;` },
    [
      ["销售_2026", SALES],
      ['客户 "A"', "2"],
    ],
  ],
  [
    "a record",
    { "Section1.m": "[ shared One = 1, shared Two = {1, 2} ]" },
    [
      ["One", "1"],
      ["Two", "{1, 2}"],
    ],
  ],
  ["a text without members, in a folder", { "Old/Section1.m": "1 + 1", "Section1.m": "2 + 2" }, [["Old", "1 + 1"]]],
])("the formulas of %s are read", (_, formulas, expected) => {
  const found = extractPowerQueryFormulas(mashupOf(formulas));
  expect(found.map(({ name, formula }) => [name, formula])).toEqual(expected);
});

test("other streams contain none", () => {
  const whole = mashupOf({ "Section1.m": "shared A = 1;" });
  for (const bytes of [whole.subarray(0, 11), whole.subarray(0, 40), Buffer.alloc(64), Buffer.alloc(64, 1)])
    expect(extractPowerQueryFormulas(bytes)).toEqual([]);
});

test("a workbook tells of its queries", async () => {
  const data = mashupOf({ "Section1.m": `section Section1; shared Sales = ${SALES};` }).toString("base64");
  const xml = `<?xml version="1.0" encoding="utf-16"?><DataMashup xmlns="http://schemas.microsoft.com/DataMashup">${data}</DataMashup>`;
  const content = Buffer.from(`\ufeff${xml}`, "utf16le");
  const bytes = smallWorkbook([{}], { parts: [{ kind: "customXml", path: "customXml/item1.xml", content }] });
  expect((await openWorkbookBytes(bytes, "a.xlsx")).file.powerQueries).toEqual([{ name: "Sales", formula: SALES }]);
});
