import { expect, test } from "vitest";
import { unlisted } from "./unlisted.ts";

test("a command or tool that isn't in any list is found, also if an index file exports it", () => {
  const sources = new Map([
    ["pages/commands.ts", "export const turn: EditorCommand = {};\nexport const flip: EditorCommand = {};\n"],
    ["pages/index.ts", 'export { flip, turn } from "./commands.ts";'],
    ["pages/ribbon.tsx", 'import {\n  flip,\n} from "./commands.ts";'],
    ["tools/count.ts", "export const count = defineTool({});"],
    ["tools/read.ts", "export const read = defineTool({});"],
    ["tools/table.ts", 'import * as reading from "./read.ts";'],
    ["sheet/cut.ts", 'export const cut = defineCommand({\n  id: "cut",\n});'],
    ["sheet/sort.ts", "export const sort = defineCommand({});\nexport const GROUP = [sort];"],
  ]);
  expect(unlisted(sources)).toEqual([
    "pages/commands.ts defines turn, which stands in no list",
    "tools/count.ts defines count, which stands in no list",
    "sheet/cut.ts defines cut, which stands in no list",
  ]);
});
