import { expect, onTestFinished, test } from "vitest";
import { ScriptedModel } from "../../ai-core/testing/index.ts";
import { deferred } from "../../shared/index.ts";
import {
  compose,
  interceptRequests,
  noticed,
  pickFromThreadMenu,
  pickFromUserMenu,
  resizeWindow,
  sidebarOf,
  startLauncher,
  threadListOf,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend, startThread, storeModel } from "./behind-the-page.ts";

test("threads are found, marked, put away and brought back", async () => {
  const model = await ScriptedModel.start();
  onTestFinished(() => model.close());
  const { window, page } = await startLauncher(testHome());
  const list = threadListOf(page);
  const row = (name: string) => list.getByRole("link", { name });
  const titles = async () => (await list.getByRole("link").allTextContents()).join(" ");
  const stored = (id: string) => askBackend(page, "getThread", { params: { id } });
  const binned = async () => (await askBackend(page, "listThreads", { query: { deleted: "true" } })).threads;
  await list.getByText("还没有会话").waitFor();

  // A reply that arrives while another screen is open is unread until the person opens its thread.
  await storeModel(page, model.url);
  const finish = deferred();
  model.script({ text: "华东区增长最快", hold: finish.promise });
  const report = await startThread(page, "季度报告", "哪个区域最好？");
  await row("季度报告").getByLabel("进行中").waitFor();
  finish.resolve();
  await row("季度报告").getByLabel("1 条未读回复").waitFor();
  // The browser would show a link's address in a corner of the window.
  await row("季度报告").hover();
  await row("季度报告").focus();
  await window.keyboard.press("Shift");
  expect(await row("季度报告").getAttribute("href")).toBeNull();
  await window.keyboard.press("Enter");
  await expect.poll(() => stored(report)).toMatchObject({ unreadCount: 0 });

  const trip = await startThread(page, "出差安排");
  const meeting = await startThread(page, "周会纪要");
  await expect.poll(titles).toBe("周会纪要 出差安排 季度报告");

  // The search also finds text in messages.
  await window.keyboard.press("ControlOrMeta+k");
  await page.locator("input[type=search]:focus").waitFor();
  await compose(window, ["hua", "huadong"], "华东");
  await expect.poll(titles).toBe("季度报告华东区增长最快");
  await window.keyboard.press("Escape");
  await expect.poll(titles).toBe("周会纪要 出差安排 季度报告");

  // A change is visible at once, and is taken back when the backend refuses it.
  const refuse = deferred();
  await interceptRequests({ window, page });
  await window.route(
    `**/api/threads/${trip}`,
    (route) => refuse.promise.then(() => route.fulfill({ status: 500, json: { code: "INTERNAL", error: "磁盘已满" } })),
    { times: 1 },
  );
  await pickFromThreadMenu(page, "出差安排", "置顶");
  await expect.poll(titles).toBe("出差安排 周会纪要 季度报告");
  refuse.resolve();
  await noticed(page, "磁盘已满");
  await expect.poll(titles).toBe("周会纪要 出差安排 季度报告");

  await pickFromThreadMenu(page, "出差安排", "重命名");
  await page.getByLabel("会话名称").fill("上海之行");
  await page.getByRole("dialog", { name: "重命名会话" }).getByRole("button", { name: "确定" }).click();
  await pickFromThreadMenu(page, "上海之行", "置顶");
  await expect.poll(() => stored(trip)).toMatchObject({ title: "上海之行", pinned: true });

  // A closed group is still closed after a reload, unless it contains the open thread.
  await list.getByRole("button", { name: "置顶" }).click();
  await expect.poll(titles).toBe("周会纪要 季度报告");
  await page.goto(page.url());
  await expect.poll(titles).toBe("周会纪要 季度报告");
  await page.goto(new URL(`/thread/${trip}`, page.url()).href);
  await expect.poll(titles).toBe("上海之行 周会纪要 季度报告");

  // The pages are loaded again to remove toasts, which could cover a table.
  await pickFromThreadMenu(page, "上海之行", "归档");
  await expect.poll(() => new URL(page.url()).pathname).toBe("/");
  await expect.poll(() => stored(trip)).toMatchObject({ archived: true });
  await page.goto(page.url());
  await pickFromUserMenu(page, "已归档");
  await page.getByRole("row", { name: "上海之行" }).getByRole("button", { name: "取消归档" }).click();
  await expect.poll(titles).toBe("上海之行 周会纪要 季度报告");
  await expect.poll(() => stored(trip)).toMatchObject({ archived: false });

  await pickFromThreadMenu(page, "周会纪要", "批量管理");
  await list.getByRole("checkbox", { name: "季度报告" }).click();
  await page.getByRole("button", { name: "删除所选会话" }).click();
  await expect.poll(titles).toBe("上海之行");
  await expect.poll(binned).toHaveLength(2);
  await page.goto(page.url());
  await pickFromUserMenu(page, "回收站");
  await page.getByRole("row", { name: "季度报告" }).getByRole("button", { name: "恢复" }).click();
  await expect.poll(titles).toBe("上海之行 季度报告");
  await page.getByRole("row", { name: "周会纪要" }).getByRole("button", { name: "彻底删除" }).click();
  const question = page.getByRole("alertdialog");
  await window.route("**/api/projects/open-local", (route) => route.fulfill({ json: { ok: true } }));
  const folderOpened = window.waitForRequest("**/api/projects/open-local");
  await question.getByRole("button", { name: "打开文件夹" }).click();
  expect((await folderOpened).postDataJSON().path).toContain(meeting);
  await question.getByRole("button", { name: "彻底删除" }).click();
  await page.getByText("回收站是空的").waitFor();
  await expect.poll(binned).toEqual([]);

  // From now on, no notice goes by itself. One that offers what can't be done any more does.
  await page.evaluate(`{
    const { setTimeout } = globalThis;
    globalThis.setTimeout = (act, ms, ...args) => (ms > 3000 ? 0 : setTimeout(act, ms, ...args));
  }`);
  await pickFromThreadMenu(page, "上海之行", "删除");
  const undo = page.getByRole("button", { name: "撤销" });
  await undo.waitFor();
  await askBackend(page, "purgeThread", { params: { id: trip } });
  await undo.waitFor({ state: "detached" });

  // In a narrow window the sidebar floats above the screen, and closes when something in it was chosen.
  await resizeWindow(window, 800, 640);
  await sidebarOf(page).getByRole("button", { name: "展开侧栏" }).click();
  await row("季度报告").click();
  await list.waitFor({ state: "hidden" });
  await page.getByText("华东区增长最快").first().waitFor();
});
