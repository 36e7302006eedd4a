import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { sidebarOf, startChat, threadListOf } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { storeLongThread } from "./long-thread.ts";

test("a long thread scrolls to the message that a search has found, and to the task that is clicked in the task list", async () => {
  const home = testHome();
  await storeLongThread(home, "很长的会话", 160);
  const chat = await startChat(home);
  const { page, list } = chat;
  const search = sidebarOf(page).getByRole("searchbox");
  async function isInSight(thing: Locator) {
    const [at, box] = await Promise.all([thing.boundingBox(), list.boundingBox()]);
    return at !== null && box !== null && at.y > box.y && at.y + at.height < box.y + box.height;
  }

  await search.fill("回答 12。");
  await threadListOf(page).locator("mark", { hasText: "回答 12。" }).waitFor();
  await chat.open("很长的会话");
  await expect.poll(() => isInSight(list.locator("mark"))).toBe(true);

  await search.fill("0。");
  await expect.poll(() => isInSight(list.getByText("回答 80。"))).toBe(true);
  for (const found of ["问题 80。", "回答 70。"]) {
    await search.press("Enter");
    await expect.poll(() => isInSight(list.getByText(found))).toBe(true);
  }
  await search.fill("回答 12。");
  await expect.poll(() => isInSight(list.getByText("回答 12。"))).toBe(true);

  const question = chat.questions.filter({ hasText: "问题 12。" });
  await question.getByText("问题 12。").click({ button: "right" });
  await page.getByRole("menuitem", { name: "复制" }).click();
  await expect
    .poll(() => chat.launcher.invoke({ channel: "clipboard.readText" }))
    .toMatchObject({ data: { text: expect.stringContaining("问题 12。") } });

  await question.getByRole("button", { name: "删除" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "删除" }).click();
  await question.waitFor({ state: "detached" });
  await list.getByText("回答 12。").waitFor({ state: "detached" });
  await list.getByText("问题 13。").waitFor();
  await search.fill("");

  const tasks = [{ id: "1", subject: "核对数据", status: "completed" }];
  await chat.goHome();
  await chat.ask(
    "写长一点",
    { toolCalls: [{ name: "update_tasks", input: { tasks } }] },
    { text: "一段。\n\n".repeat(80) },
  );
  await page.getByRole("button", { name: "任务列表", pressed: false }).click();
  await page.getByRole("listitem").getByRole("button", { name: "核对数据" }).click();
  await expect.poll(() => isInSight(list.getByText("核对数据"))).toBe(true);
});
