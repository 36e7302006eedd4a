import { isDeepStrictEqual } from "node:util";
import { expect, test } from "vitest";
import { pack, unpack } from "./packed.ts";

test("long lists of different records are packed without losses, and need little space", () => {
  const styles = [{ bold: true }, { numberFormat: "0.00" }];
  const cells = Array.from({ length: 5000 }, (_, at) => ({
    row: Math.floor(at / 10),
    column: at % 10,
    value: [at, `文${at}`, null, true][at % 4],
    price: at / 8,
    style: styles[at % 2],
    ...(at % 3 === 0 && { styleIndex: 2 }),
    ...(at % 7 === 0 && { rich: [{ text: "\ud800" }] }),
    ...(at % 5 === 0 && { formula: undefined }),
  }));
  const result = { cells, rows: [], short: [{ a: 1 }], mixed: Array.from({ length: 50 }, (_, at) => (at ? [at] : {})) };
  const packed = pack(result);
  const json = JSON.stringify(result);
  const [before, after] = [JSON.parse(json), unpack(packed)];
  expect(isDeepStrictEqual(after, before)).toBe(true);
  expect(new Set(after.cells.map(({ style }) => style)).size).toBeLessThan(10);
  expect(packed.length).toBeLessThan(json.length / 2);
});
