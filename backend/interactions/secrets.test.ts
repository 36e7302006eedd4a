import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { answered, filesHolding, threadWithModel } from "../testing/rig.ts";

test("a password from a form is available to the model and its tools for one answer, and isn't stored", async () => {
  const { client, model, id, dataRoot, projectPath } = await threadWithModel();
  const password = 'tr0ub"4dor&3';
  model.script(
    {
      text: `好，${password} 已收到`,
      toolCalls: [{ name: "write_file", input: { path: "output/a.ini", content: `p=${password}` } }],
    },
    { toolCalls: [{ name: "read_file", input: { path: "output/a.ini" } }] },
    { text: "配好了" },
    { text: "不知道" },
  );
  await client.send(id, "已提交：密码：••••", {
    agentContent: '{"password":"••••1f"}',
    secrets: { "••••1f": password },
  });
  const reply = await answered(client, id);
  expect(reply?.content).toContain("好，••••1f 已收到");
  expect(readFileSync(join(projectPath, "output", "a.ini"), "utf8")).toBe(`p=${password}`);
  expect(model.requests.map(({ system }) => system.includes(JSON.stringify(password)))).toEqual([true, true, true]);

  await client.send(id, "密码是什么？");
  await answered(client, id);
  expect(JSON.stringify(model.requests.at(-1)?.body)).not.toContain("tr0ub");
  expect(filesHolding(dataRoot, "tr0ub")).toEqual(["a.ini"]);
});
