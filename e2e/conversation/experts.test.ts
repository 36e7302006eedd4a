import { expect, onTestFinished, test } from "vitest";
import { TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import {
  Chat,
  offerFeatures,
  openMorePage,
  pickFromUserMenu,
  restart,
  startChat,
  startLauncher,
  startScriptedModel,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const button = ({ page }: Chat, name: string) => page.getByRole("button", { name, exact: true });
const heading = ({ page }: Chat, name: string) => page.getByRole("heading", { level: 1, name, exact: true });
const nameBox = ({ page }: Chat) => page.getByRole("textbox", { name: "名称" });

async function openExperts(chat: Chat): Promise<void> {
  await openMorePage(chat.page, "专家");
  await heading(chat, "专家管理").waitFor();
}

test("a person makes an expert, mentions it, changes it after a restart, and keeps its answers when it is gone", async () => {
  const home = testHome();
  // The model is started here, because it must keep running when the first program has ended.
  const { model, env } = await startScriptedModel(home);
  onTestFinished(() => model.close());
  const chat = new Chat(await startLauncher(home, { env }), model);
  await chat.addModel();
  const { page, window, editor } = chat;
  await openExperts(chat);
  expect(await page.getByRole("tab", { name: "专家广场" }).count()).toBe(0);
  await button(chat, "新建专家").click();
  await nameBox(chat).and(page.locator(":focus")).fill("小码");
  await page.locator("input[type=file]").setInputFiles(home.write("大图.png", "x".repeat(205_000)));
  await page.getByText("图片大小不能超过 200KB").waitFor();
  await page.locator("input[type=file]").setInputFiles(home.write("头像.png", TINY_PNG));
  await page.locator("form img[src^='/uploads/']").waitFor();
  await page.getByRole("textbox", { name: "人设" }).fill("只说结论。");
  await page.getByRole("button", { name: "严谨分析" }).click();
  await button(chat, "创建").click();
  await page.getByText("已有专家使用这个名称").waitFor();
  await nameBox(chat).fill("报销专家");
  await nameBox(chat).press("Enter");
  await heading(chat, "报销专家").waitFor();

  await chat.goHome();
  await editor.click();
  await window.keyboard.insertText("请 @报");
  await page.getByRole("option", { name: "报销专家" }).waitFor();
  await window.keyboard.press("Enter");
  await button(chat, "专家：报销专家").waitFor();
  await window.keyboard.insertText("看看发票");
  model.script({ text: "缺一张发票。" });
  await window.keyboard.press("Enter");
  await chat.replies.filter({ hasText: "缺一张发票。" }).waitFor();
  expect(model.requests[0]!.system).toMatch(/You are 报销专家.*只说结论。\n\n你是一位严谨的分析师/s);
  await chat.idle();

  const again = new Chat(await restart(chat.launcher), model);
  await openExperts(again);
  await again.page.getByRole("textbox", { name: "搜索专家" }).fill("报销");
  const card = again.page.getByRole("listitem").filter({ hasText: "报销专家" });
  await card.getByRole("button", { name: "编辑" }).click();
  await nameBox(again).fill("差旅专家");
  await pickFromUserMenu(again.page, "模型管理");
  await button(again, "继续编辑").click();
  await button(again, "保存").click();
  await heading(again, "差旅专家").waitFor();
  await button(again, "立即召唤").click();
  await button(again, "专家：差旅专家").waitFor();
  await again.ask("机票能报吗", { text: "能。" });
  expect(model.requests.at(-1)!.system).toContain("You are 差旅专家");

  await openExperts(again);
  await again.page.getByRole("link", { name: "差旅专家" }).click();
  await button(again, "删除").click();
  await again.page.getByRole("alertdialog").getByRole("button", { name: "删除" }).click();
  await heading(again, "专家管理").waitFor();
  await again.open("机票能报吗");
  await again.list.getByRole("article", { name: "差旅专家的回复" }).locator("img[src^='/uploads/']").waitFor();
  await button(again, "专家：办公助理").waitFor();
});

test("where there is a market, its experts are added, customised and taken away", async () => {
  const chat = await startChat(testHome());
  const { page, window } = chat;
  const experts = [
    {
      expertId: "tax",
      displayName: "税务专家",
      category: "finance",
      roleDescription: "解答税务问题",
      personality: "严谨",
    },
    { expertId: "travel", displayName: "行程专家", roleDescription: "安排出差行程" },
  ];
  await offerFeatures(window, "expertMarket");
  await window.route("**/api/experts", (route) => route.fulfill({ json: { experts } }));
  await chat.reload();
  await openExperts(chat);
  await page.getByRole("tab", { name: "专家广场" }).click();
  const tax = page.getByRole("listitem").filter({ hasText: "税务专家" });
  await tax.getByRole("button", { name: "添加" }).click();
  await tax.getByRole("button", { name: "已添加" }).waitFor();
  await tax.getByRole("button", { name: "自定义" }).click();
  await expect.poll(() => nameBox(chat).inputValue()).toBe("税务专家 - 自定义");
  await button(chat, "创建").click();
  await heading(chat, "税务专家 - 自定义").waitFor();
  await openExperts(chat);
  const taken = page.getByRole("listitem").filter({ has: page.getByRole("link", { name: "税务专家", exact: true }) });
  await taken.getByRole("button", { name: "移除" }).click();
  await page.getByRole("alertdialog", { name: "确认移除专家" }).getByRole("button", { name: "移除" }).click();
  await taken.waitFor({ state: "detached" });
  await page.getByRole("tab", { name: "专家广场" }).click();
  await page.getByRole("listitem").filter({ hasText: "行程专家" }).getByRole("button", { name: "立即召唤" }).click();
  await button(chat, "专家：行程专家").waitFor();
});
