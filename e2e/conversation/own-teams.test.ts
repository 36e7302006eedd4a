import { expect, onTestFinished, test } from "vitest";
import {
  Chat,
  dialogClosed,
  noticed,
  openMorePage,
  restart,
  startLauncher,
  startScriptedModel,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const QUESTION = "评估第二家门店是否可行";

const button = ({ page }: Chat, name: string) => page.getByRole("button", { name, exact: true });
const cardOf = ({ page }: Chat, name: string) => page.getByRole("listitem").filter({ hasText: name });

async function openExperts({ page }: Chat, view: "我的专家" | "专家团"): Promise<void> {
  await openMorePage(page, "专家");
  await page.getByRole("tab", { name: view }).click();
}

async function confirmed({ page }: Chat, name: string): Promise<void> {
  await page.getByRole("alertdialog").getByRole("button", { name }).click();
  await page.getByRole("alertdialog").waitFor({ state: "hidden" });
}

test("a person makes a team, asks it before and after it has lost its leader, and keeps its answers when it is gone", async () => {
  const home = testHome();
  // The model is started here, because it must keep running when the first program has ended.
  const { model, env } = await startScriptedModel(home);
  onTestFinished(() => model.close());
  const chat = new Chat(await startLauncher(home, { env }), model);
  await chat.addModel();
  const { page, window } = chat;
  for (const displayName of ["市场研究员", "财务测算师"]) {
    await page.evaluate(
      (body) => fetch("/api/agents", { method: "POST", headers: { "Content-Type": "application/json" }, body }),
      JSON.stringify({ displayName }),
    );
  }
  await chat.reload();

  await openExperts(chat, "专家团");
  await button(chat, "新建专家团").click();
  await page.getByRole("textbox", { name: "名称" }).fill("报告撰写团");
  for (const name of ["办公助理", "市场研究员", "财务测算师"]) {
    await page.getByRole("checkbox", { name: `选择${name}` }).click();
  }
  await page.getByRole("combobox", { name: "组长" }).click();
  await page.getByRole("option", { name: "市场研究员" }).click();
  await page.getByRole("textbox", { name: "示例问题" }).fill(QUESTION);
  await button(chat, "创建").click();
  await page.getByText("已有专家使用这个名称").waitFor();
  await window.keyboard.press("Escape");
  await dialogClosed(page);
  // The earlier entries are still there.
  await button(chat, "新建专家团").click();
  await page.getByRole("textbox", { name: "名称" }).fill("开店评估团");
  await button(chat, "创建").click();
  await noticed(page, "“开店评估团”专家团创建成功");
  await cardOf(chat, "开店评估团").getByText("包含以下成员：市场研究员、办公助理、财务测算师").waitFor();

  await cardOf(chat, "开店评估团").getByRole("button", { name: "立即召唤" }).click();
  await button(chat, "专家团：开店评估团").waitFor();
  await expect.poll(() => chat.editor.textContent()).toBe(QUESTION);
  model.script({ text: "可行。" });
  await button(chat, "发送").click();
  await chat.replies.filter({ hasText: "可行。" }).waitFor();
  expect(model.requests[0]!.system).toMatch(/You are 市场研究员.*You lead the team 开店评估团/s);
  await chat.idle();

  const again = new Chat(await restart(chat.launcher), model);
  await openExperts(again, "我的专家");
  await cardOf(again, "市场研究员").getByRole("button", { name: "删除" }).click();
  await again.page.getByText("它也会从专家团「开店评估团」中移除").waitFor();
  await confirmed(again, "删除");
  await again.open(QUESTION);
  await button(again, "专家团：开店评估团").waitFor();
  await again.ask("风险呢", { text: "客流。" });
  expect(model.requests.at(-1)!.system).toContain("You are 办公助理");

  await openExperts(again, "专家团");
  await again.page.getByRole("link", { name: "专家团 开店评估团" }).click();
  await button(again, "删除").click();
  await confirmed(again, "删除");
  await noticed(again.page, "专家团「开店评估团」已删除");
  await again.open(QUESTION);
  await again.list.getByRole("article", { name: "开店评估团的回复" }).first().waitFor();
  await button(again, "专家：办公助理").waitFor();

  // Using a team from the market makes it one of the person's, until they remove it.
  await openExperts(again, "专家团");
  const mine = again.page.getByRole("region", { name: "我的专家团" });
  await mine.getByText("暂无专家团").waitFor();
  await cardOf(again, "演示文稿团").getByRole("button", { name: "立即召唤" }).click();
  await button(again, "删除已选专家团").click();
  await button(again, "专家：办公助理").waitFor();
  await openExperts(again, "专家团");
  await mine.getByRole("button", { name: "移除" }).click();
  await confirmed(again, "移除");
  await mine.getByText("暂无专家团").waitFor();
});
