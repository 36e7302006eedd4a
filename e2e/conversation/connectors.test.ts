import { expect, test } from "vitest";
import { stockProgram } from "../../backend/connectors/testing/stock-command.ts";
import { openMorePage, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const TOKEN = "stock-token-4471";

test("agents use the tools of a program that the person has connected, with the person's permission", async () => {
  const chat = await startChat(testHome());
  const { page, model } = chat;
  const field = (name: string) => page.getByRole("textbox", { name, exact: true });
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const { command = "", args = [] } = stockProgram();

  await openMorePage(page, "扩展中心");
  await page.getByRole("navigation", { name: "扩展中心" }).getByRole("button", { name: "连接器" }).click();
  await button("添加连接器").click();
  await field("名称").fill("库存 Stock");
  await field("命令").fill("no-such-program-here");
  await field("参数").fill(args.join("\n"));
  await button("添加一项").click();
  await field("名称").last().fill("STOCK_TOKEN");
  await field("值").fill(TOKEN);
  await button("添加并连接").click();
  await page.getByRole("listitem").getByText("未找到连接器命令").waitFor();

  await button("配置").click();
  await field("命令").fill(command);
  await button("保存").click();
  await button("5 个工具").click();
  await button("tell_credential").click();
  await button("运行").click();
  await page.getByText(`You are ${TOKEN}`).waitFor();
  await page.getByRole("dialog", { name: "“库存 Stock”的工具" }).getByRole("button", { name: "关闭" }).click();

  await chat.goHome();
  model.script(
    { toolCalls: [{ name: "stock__order_items", input: { item: "A4 纸", count: 20 } }] },
    { toolCalls: [{ name: "stock__count_items", input: { item: "A4 纸" } }] },
    { text: "已经补货" },
  );
  await chat.send("补 20 包 A4 纸");
  const card = page.getByRole("region", { name: "需要你的授权" });
  await card.getByText("count：20").waitFor();
  await card.getByRole("button", { name: "允许一次" }).click();
  await expect.poll(() => chat.answers()).toContain("已经补货");
  expect(model.requests.at(-1)?.toolOutputs).toEqual(["Ordered 20 A4 纸", "A4 纸: 32"]);
});
