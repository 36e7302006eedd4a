import { expect, test } from "vitest";
import { importChainsToNode, importsOf } from "./imports.ts";

test.each([
  ['import { a } from "../low/index.ts";', true],
  ['import {\n  type A,\n  b as c,\n} from "../low/index.ts";', true],
  ['import { type A } from "../low/index.ts";', true],
  ['export * from "../low/index.ts";', true],
  ['const low = await import("../low/index.ts");', true],
  ['import type { A } from "../low/index.ts";', false],
  ['export type * from "../low/index.ts";', false],
])("a page with %s loads Node's code: %s", (source, loads) => {
  const imports = new Map([
    ["page/main.ts", importsOf(source)],
    ["low/index.ts", importsOf('export { zip } from "./zip.ts";')],
    ["low/zip.ts", importsOf('import { crc32 } from "node:zlib";')],
  ]);
  const road = ["page/main.ts", "low/index.ts", "low/zip.ts", "node:zlib"];
  expect(importChainsToNode(imports, ["page/main.ts"])).toEqual(loads ? [road] : []);
});
