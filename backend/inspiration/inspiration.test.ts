import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startRig, temporaryFolder } from "../testing/rig.ts";
import { TEMPLATES } from "./template-list.ts";

function examples(): string {
  const folder = join(temporaryFolder(), "examples");
  mkdirSync(join(folder, "sales-board"), { recursive: true });
  writeFileSync(join(folder, "sales-board", "example.xlsx"), "a workbook");
  writeFileSync(join(folder, "..", "secret.txt"), "a secret");
  const known = { "quarterly-review": { style: "clear", pages: ["封面", "增长"] }, "sales-board": {} };
  writeFileSync(join(folder, "examples.json"), JSON.stringify(known));
  return folder;
}

test("templates are found by category, product and keyword, and name only agents and skills that exist", async () => {
  const { client } = await startRig({ examplesFolder: examples() });
  const find = async (query: object) => (await client.call("inspirationTemplates", { query })).data;
  const all = await find({});
  expect(all).toMatchObject({ total: TEMPLATES.length });
  const { agents } = await client.call("agents", {});
  const wanted = TEMPLATES.flatMap(({ agentId = [] }) => agentId);
  expect(agents.map(({ id }) => id)).toEqual(expect.arrayContaining(wanted));

  expect((await find({ category: "财务分析", keyword: "预算" })).templates.map(({ id }) => id)).toEqual(["budget"]);
  expect((await find({ productType: "ppt" })).templates).toMatchObject([
    {
      id: "quarterly-review",
      agents: [{ id: "ombrelvarn", name: "办公助理" }],
      skills: [{ id: "pptx-craft" }],
      cover: "/examples/quarterly-review/cover.webp",
      products: [
        {
          style: "clear",
          pages: [{ title: "封面" }, { pageNumber: 2, title: "增长", path: "/examples/quarterly-review/page-2.webp" }],
        },
      ],
    },
  ]);
  expect((await find({ keyword: "excel" })).templates.map(({ id }) => id)).toEqual(["sales-board"]);
  expect(await find({ keyword: "没有的东西" })).toEqual({ templates: [], total: 0 });
});

test("a page can read the files of examples, but no others by their paths", async () => {
  const { client } = await startRig({ examplesFolder: examples() });
  const read = (path: string) => client.call("readText", { body: { path } });
  expect(await read("/examples/sales-board/example.xlsx")).toEqual({ content: "a workbook" });
  for (const path of ["/examples/../secret.txt", "/examples/sales-board/../../secret.txt", "/examples/examples.json"])
    await expect(read(path)).rejects.toThrow("FILE_NOT_FOUND");
});
