/** The person's teams: the list, the dialog for a new one, a team's page, and a question to the team in a thread. */
import { openMorePage, resizeWindow, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

const EXPERTS = [
  ["市场研究员", "marketing", "收集行业数据和竞品动态，标明来源，区分事实和推断。"],
  ["财务测算师", "finance", "测算收入、成本和投资回报，列出假设和敏感性。"],
] as const;

const QUESTION = "评估在成都开设第二家门店是否可行，给出投资额、回本周期和主要风险。";
const ANSWER = `**建议开店，预计 19 个月回本。**

- 首期投资 86 万元，其中装修 38 万元。
- 最大的风险是商圈内已有三家同类门店，首年客流可能低于预期 15%。`;

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const takeMain = (name: string) => camera.takeMain(chat, name, bySettings);
  async function openTeams() {
    await openMorePage(page, "专家");
    await page.getByRole("tab", { name: "专家团" }).click();
  }
  for (const [displayName, breedId, roleDescription] of EXPERTS) {
    await page.evaluate(
      (body) => fetch("/api/agents", { method: "POST", headers: { "Content-Type": "application/json" }, body }),
      JSON.stringify({ displayName, breedId, roleDescription }),
    );
  }
  await chat.reload();

  await openTeams();
  await page.getByRole("link", { name: "专家团 演示文稿团" }).waitFor();
  await takeMain("none");
  await button("新建专家团").click();
  await camera.take(chat, "dialog-empty");
  await button("创建").click();
  await page.getByRole("alert").filter({ hasText: "请输入专家团名称" }).waitFor();
  await camera.take(chat, "dialog-errors");
  await page.getByRole("textbox", { name: "名称" }).fill("开店评估团");
  for (const name of ["办公助理", "市场研究员", "财务测算师"]) {
    await page.getByRole("checkbox", { name: `选择${name}` }).click();
  }
  await page.getByRole("combobox", { name: "组长" }).click();
  await page.getByRole("option", { name: "市场研究员" }).click();
  await page.getByRole("textbox", { name: "示例问题" }).fill(QUESTION);
  await camera.take(chat, "dialog");
  await resizeWindow(window, 800, 640);
  await camera.take(chat, "dialog-small");
  await resizeWindow(window, 1440, 900);
  await button("创建").click();
  await page.getByText("专家团创建成功").waitFor();
  await camera.take(chat, "created");
  await page.getByText("专家团创建成功").waitFor({ state: "hidden" });
  await takeMain("list");
  await page.getByRole("link", { name: "专家团 开店评估团" }).click();
  await page.getByRole("button", { name: "使用示例问题召唤专家团" }).waitFor();
  await takeMain("team");

  await page.getByRole("button", { name: "使用示例问题召唤专家团" }).click();
  await button("专家团：开店评估团").waitFor();
  await takeMain("summoned");
  await button("专家团：开店评估团").click();
  await camera.take(chat, "picker");
  await window.keyboard.press("Escape");
  await chat.ask(QUESTION, { text: ANSWER });
  await chat.editor.click();
  await window.keyboard.insertText("@");
  await page.getByRole("option", { name: "开店评估团" }).waitFor();
  await takeMain("thread");

  await openTeams();
  await page.getByRole("listitem").filter({ hasText: "报告撰写团" }).getByRole("button", { name: "立即召唤" }).click();
  await button("专家团：报告撰写团").waitFor();
  await openTeams();
  await page.getByRole("button", { name: "移除" }).click();
  await page.getByRole("alertdialog").waitFor();
  await camera.take(chat, "remove");
  await window.keyboard.press("Escape");
  await openMorePage(page, "专家");
  await page.getByRole("listitem").filter({ hasText: "财务测算师" }).getByRole("button", { name: "删除" }).click();
  await page.getByRole("alertdialog").waitFor();
  await camera.take(chat, "delete-member");
  await page.getByRole("alertdialog").getByRole("button", { name: "删除" }).click();
  await openTeams();
  await page.getByRole("listitem").filter({ hasText: "开店评估团" }).getByRole("button", { name: "删除" }).click();
  await page.getByRole("alertdialog").waitFor();
  await camera.take(chat, "delete");
  await page.getByRole("alertdialog").getByRole("button", { name: "删除" }).click();
  await page.getByText("删除成功").waitFor();
  await page.getByRole("navigation", { name: "会话列表" }).getByRole("link").first().click();
  await chat.replies.first().waitFor();
  await camera.take(chat, "thread-afterwards");
};
