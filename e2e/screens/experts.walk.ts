/** The person's experts: the list, the form, an expert's page, and a question to the expert in a thread. */
import { offerFeatures, openMorePage, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

const DESCRIPTION = "审核差旅和招待费用的报销单，指出超标、缺票和科目错误，并给出能直接回复同事的说明。";

const VERDICT = `**可以报销 1,326 元，退回 460 元。**

| 项目 | 金额（元） | 结论 |
| --- | ---: | --- |
| 高铁 上海—杭州 | 146.00 | 通过 |
| 住宿 2 晚 | 1,180.00 | 通过 |
| 招待餐费 | 460.00 | 缺少参与人名单，退回补充 |`;

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const takeMain = (name: string) => camera.takeMain(chat, name, bySettings);

  await openMorePage(page, "专家");
  await page.getByRole("heading", { name: "专家管理" }).waitFor();
  await camera.take(chat, "list-first");
  await button("新建专家").click();
  await button("创建").click();
  await page.getByRole("alert").filter({ hasText: "请输入专家名称" }).waitFor();
  await camera.take(chat, "form-error");
  await page.getByRole("textbox", { name: "名称" }).fill("报销审核专家");
  await page.getByRole("textbox", { name: "描述" }).fill(DESCRIPTION);
  await page.getByRole("combobox", { name: "分类" }).click();
  await page.getByRole("option", { name: "财务税务" }).click();
  await page.getByRole("combobox", { name: "模型", exact: true }).click();
  await camera.take(chat, "form-model");
  await page.getByRole("option", { name: "small" }).click();
  await page.getByRole("button", { name: "严谨分析" }).click();
  await page.getByText("更多", { exact: true }).last().click();
  await page.getByRole("textbox", { name: "历史消息条数" }).fill("20");
  await button("创建").click();
  await page.getByText("上下文预算要么全部留空").waitFor();
  await camera.take(chat, "form-budget");
  for (const [name, value] of Object.entries({ 单次请求: "64000", 历史内容: "32000", 单条消息: "4000" })) {
    await page.getByRole("textbox", { name }).fill(value);
  }
  await page.getByRole("heading", { name: "新建专家" }).scrollIntoViewIfNeeded();
  await takeMain("form");
  await button("创建").click();
  await page.getByRole("heading", { name: "报销审核专家" }).waitFor();
  await takeMain("expert");

  await button("立即召唤").click();
  await button("专家：报销审核专家").waitFor();
  await camera.take(chat, "summoned");
  await chat.ask("看看这张报销单：高铁 146 元，住宿两晚 1180 元，招待餐费 460 元。", { text: VERDICT });
  await chat.editor.click();
  await window.keyboard.insertText("@");
  await page.getByRole("option", { name: "报销审核专家" }).waitFor();
  await takeMain("thread-mention");
  await chat.editor.fill("");
  await button("专家：报销审核专家").click();
  await camera.take(chat, "picker");
  await window.keyboard.press("Escape");

  for (const [name, breedId, roleDescription] of [
    ["周报助手", "writing", "把一周的零散记录整理成周报，突出进展、风险和下周计划。"],
    ["合同初审", "legal", "通读合同，标出付款、违约和保密条款中的风险，并给出修改建议。"],
    ["招聘顾问", "people", ""],
  ] as const) {
    await page.evaluate(
      (body) => fetch("/api/agents", { method: "POST", headers: { "Content-Type": "application/json" }, body }),
      JSON.stringify({ displayName: name, breedId, roleDescription }),
    );
  }
  await openMorePage(page, "专家");
  await button("刷新列表").click();
  await page.getByRole("link", { name: "招聘顾问" }).waitFor();
  await takeMain("list");
  await page.getByRole("textbox", { name: "搜索专家" }).fill("翻译");
  await camera.take(chat, "list-nothing");
  await button("清除搜索").click();
  await page.getByRole("listitem").filter({ hasText: "报销审核专家" }).getByRole("button", { name: "删除" }).click();
  await page.getByRole("alertdialog").waitFor();
  await camera.take(chat, "delete");
  await page.getByRole("alertdialog").getByRole("button", { name: "删除" }).click();
  await page.getByText("已删除").waitFor({ state: "hidden" });
  await page.getByRole("navigation", { name: "会话列表" }).getByRole("link").first().click();
  await chat.replies.first().waitFor();
  await camera.take(chat, "thread-afterwards");

  const experts = [
    { expertId: "tax", displayName: "税务专家", category: "finance", roleDescription: "解答企业常见税务问题。" },
    {
      expertId: "trip",
      displayName: "行程规划师",
      category: "people",
      roleDescription: "安排出差行程，比较车次和酒店。",
    },
    { expertId: "review", displayName: "合同初审", category: "legal", roleDescription: "标出合同中的风险条款。" },
  ];
  await offerFeatures(window, "expertMarket");
  await window.route("**/api/experts", (route) => route.fulfill({ json: { experts } }));
  await chat.reload();
  await openMorePage(page, "专家");
  await page.getByRole("tab", { name: "专家广场" }).click();
  await page.getByRole("button", { name: "税务专家" }).waitFor();
  await takeMain("market");
  await page.getByRole("button", { name: "税务专家" }).click();
  await page.getByRole("dialog").waitFor();
  await camera.take(chat, "market-expert");
};
