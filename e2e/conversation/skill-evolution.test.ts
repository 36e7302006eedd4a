import { expect, test } from "vitest";
import { noticed, offerFeatures, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { SocketTap } from "./socket-tap.ts";

test("what an edition's cloud proposes for skills is announced, and accepted or dismissed together", async () => {
  const chat = await startChat(testHome());
  const { page, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  let suggestions = ["周报", "合同审阅", "旧技能"].map((skillName) => ({
    skillName,
    changes: [`${skillName}先给结论`],
  }));
  const asked: string[] = [];
  await offerFeatures(window, "skillEvolution");
  await window.route("**/api/skill-evolution/**", (route) => {
    const what = new URL(route.request().url()).pathname.split("/").at(-1);
    if (what === "suggestions") return route.fulfill({ json: { suggestions } });
    if (what === "changelog")
      return route.fulfill({ json: { versions: [{ version: "1.2", publishedAt: 1, changes: ["结论放在最前"] }] } });
    const { skillName } = route.request().postDataJSON();
    asked.push(`${what} ${skillName}`);
    if (skillName === "旧技能") return route.fulfill({ status: 500, json: { error: "这个技能已经不在了" } });
    suggestions = suggestions.filter((one) => one.skillName !== skillName);
    return route.fulfill({ json: { acceptedCount: 1 } });
  });
  const tap = await SocketTap.insert(chat);

  await tap.tell("evolution:generated", { skillName: "周报", agentId: "小周" });
  await page.getByText("小周 完成").waitFor();
  await button("查看").click();
  await page.getByRole("checkbox", { name: "选择“合同审阅”" }).click();
  await button("采纳所选").click();
  await noticed(page, "已采纳 1 条建议");
  await noticed(page, "部分建议未能处理");
  expect(asked).toEqual(["accept 周报", "accept 旧技能"]);
  await expect.poll(() => page.getByText("周报先给结论").count()).toBe(0);
  await window.keyboard.press("Escape");

  await tap.tell("evolution:published", { skillName: "周报", version: "1.2" });
  await page.getByText("智能体 完成").waitFor();
  await button("查看").last().click();
  await page.getByText("结论放在最前").waitFor();
});
