import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { deckText } from "../../pptx-runtime/deck-text/index.ts";
import { createBlankPptx } from "../../pptx-runtime/file/index.ts";
import { textBox } from "../../pptx-runtime/mcp/testing/decks.ts";
import { deferred } from "../../shared/index.ts";
import { noticed, openAddition, pickPath, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("a conversation works in a folder that the person picks, and changes their own deck there once they agree", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const { window, page, model } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const folder = join(home.folder, "报价资料");
  const deck = Buffer.from(await createBlankPptx(2));
  mkdirSync(folder);
  writeFileSync(join(folder, "价目.md"), "标准版 980 元");
  writeFileSync(join(folder, "介绍.pptx"), deck);

  await openAddition(page, "选择工作文件夹");
  await button("选择电脑上的文件夹…").click();
  await pickPath(window, home.folder, "folder");
  await noticed(page, "请选择一个只放相关资料的文件夹");
  await openAddition(page, "选择工作文件夹");
  await button("选择电脑上的文件夹…").click();
  // The folder lies on a slow server, and the person sends their message before it is listed.
  const isListed = deferred<void>();
  await window.route("**/api/workspaces", async (route) => {
    await isListed.promise;
    await route.continue();
  });
  await pickPath(window, folder, "folder");

  model.script(
    { toolCalls: [{ name: "read_file", input: { path: "价目.md" } }] },
    { toolCalls: [{ name: "write_file", input: { path: "output/报价.md", content: "# 报价单" } }] },
    { toolCalls: [{ name: "open_pptx", input: { workingPath: "介绍.pptx" } }] },
    { toolCalls: [{ name: "append_slide", input: { ops: [textBox("新价格")], unit: "px" } }] },
    { text: "报价单在 output 中。" },
  );
  await chat.write("整理报价");
  await button("发送").click();
  await window.keyboard.type("Thanks");
  isListed.resolve();
  await button("允许一次").click();
  await chat.list.getByText("报价单在 output 中。").waitFor();
  await chat.idle();
  expect(await chat.editor.textContent()).toBe("Thanks");
  expect(model.requests.at(-1)?.toolOutputs[0]).toContain("980");
  expect(readFileSync(join(folder, "output", "报价.md"), "utf8")).toBe("# 报价单");
  expect(await deckText(readFileSync(join(folder, "介绍.pptx")))).toContain("新价格");
  expect(readFileSync(join(folder, "input", "介绍.pptx")).equals(deck)).toBe(true);
  expect(readdirSync(join(folder, "output"))).toEqual(["报价.md"]);
  await button("工作文件夹：报价资料").waitFor();
  await button("会话文件").click();
  await page.getByText("全部文件", { exact: true }).click();
  await page.getByRole("button", { name: "价目", exact: true }).waitFor();

  await chat.goHome();
  await button("工作文件夹：报价资料").waitFor({ state: "hidden" });
});
