import { expect, test } from "vitest";
import { serve } from "../../packages/desktop/testing/test-server.ts";
import { ended } from "../../shared/index.ts";
import { type Chat, closePanelTab, panelOf, panelTab, startChat, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { standInTools } from "../shell/tools.ts";

function plan(...statuses: string[]) {
  const tasks = statuses.map((status, index) => ({ id: `${index}`, subject: `第 ${index + 1} 步`, status }));
  return { toolCalls: [{ name: "update_tasks", input: { tasks } }] };
}

test("the task list opens and closes with an agent's plan, until the person opens or closes it", async () => {
  const chat = await startChat(testHome());
  const pane = () => chat.page.getByRole("complementary", { name: "任务列表" });
  const toggle = (pressed: boolean) => chat.page.getByRole("button", { name: "任务列表", pressed });

  chat.model.script(plan("completed", "in_progress", "pending"));
  const work = chat.scriptStream(plan("completed", "completed", "completed"));
  const summary = chat.scriptStream({ text: "收尾" });
  await chat.send("第一件事");
  await pane().getByText("已完成 1/3").waitFor();
  expect(await pane().getByRole("listitem").allTextContents()).toEqual(["第 1 步", "第 2 步", "第 3 步"]);
  work.end();
  await pane().waitFor({ state: "hidden" });
  summary.end();
  await chat.idle();

  chat.model.script(plan("in_progress", "pending"));
  const second = chat.scriptStream({ text: "做着" });
  await chat.send("第二件事");
  await pane().getByText("已完成 0/2").waitFor();
  await toggle(true).click();
  await pane().waitFor({ state: "hidden" });
  await chat.reload();
  await expect.poll(() => chat.answers()).toContain("做着");
  await toggle(false).click();
  await pane().getByText("已完成 0/2").waitFor();
  second.end();
  await chat.idle();
  await chat.ask("谢谢", { text: "不客气" });
  await pane().getByText("暂无任务").waitFor();
});

/** The paths of the web page's views, either of all or of the visible ones. */
async function views({ window }: Chat, which: "all" | "shown"): Promise<string[]> {
  const paths: string[] = [];
  for (const frame of window.frames().filter((one) => one.url().includes("//localhost:"))) {
    // A view can disappear while it is being asked.
    const counts = async () => which === "all" || (await frame.frameElement()).isVisible();
    if (await counts().catch(() => false)) paths.push(new URL(frame.url()).pathname);
  }
  return paths;
}

test.runIf(process.platform === "linux")(
  "links open in browser tabs beside the conversation, of which the oldest are unloaded beyond a limit",
  async () => {
    let isDown = true;
    const origin = await serve(({ url = "" }, response) => {
      if (url === "/down" && isDown) return void response.destroy();
      response.setHeader("Content-Type", "text/html; charset=utf-8");
      response.end(`<title>页面${url}</title><a href="/next">下一页</a> <a href="http://example.com/">明文</a>`);
    });
    const site = origin.replace("127.0.0.1", "localhost");
    const home = testHome();
    const tools = standInTools(home);
    const chat = await startChat(home, tools.env);
    const { page, window } = chat;
    const names = ["1", "2", "3", "4", "5", "6", "7", "8", "down"];
    const links = names.map((name) => `[链接${name}](${site}/${name})`).join(" ");
    await chat.ask("找些资料", { text: `${links} [旧站](http://example.com/old)` });
    const follow = (name: string) => chat.list.getByRole("link", { name }).click();
    const press = (name: string) => panelOf(page).getByRole("button", { name, exact: true }).click();
    const shows = (...paths: string[]) => expect.poll(() => views(chat, "shown")).toEqual(paths);
    async function clickInView(path: string, name: string) {
      const view = await until(path, () => window.frames().find((frame) => frame.url() === site + path));
      await view.getByRole("link", { name }).waitFor();
      // The page can disappear before it has answered.
      await ended(view.getByRole("link", { name }).evaluate((link: HTMLElement) => link.click()));
    }

    await follow("旧站");
    await expect.poll(tools.started).toContain("http://example.com/old");
    await follow("链接1");
    await panelTab(page, "页面/1").waitFor();
    await clickInView("/1", "明文");
    await panelOf(page).getByRole("alert").getByText("已阻止不安全的页面跳转").waitFor();
    await shows("/1");
    await clickInView("/1", "下一页");
    await panelTab(page, "页面/next").waitFor();
    await press("后退");
    await panelTab(page, "页面/1").waitFor();

    await follow("链接down");
    await panelOf(page).getByText("无法显示此页面").waitFor();
    await shows();
    await follow("链接1");
    await shows("/1");
    await panelOf(page).getByRole("listitem").last().getByRole("button").first().click();
    await panelOf(page).getByText("无法显示此页面").waitFor();
    isDown = false;
    await press("刷新");
    await shows("/down");
    await panelTab(page, "页面/down").waitFor();
    await panelOf(page).getByRole("textbox", { name: "网址" }).fill(`${site}/typed`);
    await panelOf(page).getByRole("textbox", { name: "网址" }).press("Enter");
    await shows("/typed");
    expect(await panelOf(page).getByRole("listitem").count()).toBe(2);

    for (const name of names.slice(1, 8)) {
      await follow(`链接${name}`);
      await panelTab(page, `页面/${name}`).waitFor();
    }
    await expect.poll(() => views(chat, "all")).toEqual(["/typed", "/2", "/3", "/4", "/5", "/6", "/7", "/8"]);
    await closePanelTab(page, "页面/8");
    await shows("/7");
    await chat.goHome();
    await shows();
    await chat.open("找些资料");
    await shows("/7");
  },
);
