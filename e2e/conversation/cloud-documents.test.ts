import { expect, onTestFinished, test } from "vitest";
import { openMorePage, panelTab, sidebarOf, startChat, startDocumentService, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("cloud documents are shown beside the sidebar, for the chosen space, and hidden while a dialog is open", async () => {
  const home = testHome();
  const service = await startDocumentService(home);
  onTestFinished(service.close);
  const chat = await startChat(home, service.env);
  const { page, window } = chat;
  await sidebarOf(page).getByRole("button", { name: "更多", exact: true }).click();
  await page.getByRole("menuitem", { name: "专家" }).waitFor();
  expect(await page.getByRole("menuitem", { name: "云文档" }).count()).toBe(0);

  await service.offer(chat.launcher);
  await page.goto(page.url());
  await openMorePage(page, "云文档");
  const isShown = async () => {
    const view = window.frames().find((frame) => frame.url().startsWith(service.origin));
    const element = await view?.frameElement();
    return element?.evaluate((frame: HTMLElement) => frame.checkVisibility({ visibilityProperty: true }));
  };
  await expect.poll(isShown).toBe(true);
  await page.getByRole("button", { name: "选择空间：全部文档" }).click();
  await page.getByRole("textbox", { name: "搜索空间" }).fill("项目");
  await window.keyboard.press("Enter");
  await page.getByRole("button", { name: "选择空间：项目资料" }).waitFor();
  await expect.poll(() => service.visited).toEqual(["/?ticket=t1", "/projects"]);
  await expect.poll(isShown).toBe(true);

  await sidebarOf(page).getByRole("button", { name: "用户菜单" }).click();
  await page.getByRole("menuitem", { name: "设置", exact: true }).click();
  await page.getByRole("dialog", { name: "设置" }).waitFor();
  await expect.poll(isShown).toBe(false);
  await window.keyboard.press("Escape");
  await expect.poll(isShown).toBe(true);

  const view = await until("the view", () => window.frames().find((frame) => frame.url().startsWith(service.origin)));
  await view.evaluate(`void setTimeout(() => location.assign("/projects/plan"))`);
  await expect.poll(() => view.url()).toBe(`${service.origin}/projects/plan`);
  // Once the view has an answer, the main process knows the address that the button reloads.
  await view.evaluate(`void (globalThis.isEarlier = true), tessaryBridge.invoke("ping")`);
  await page.getByRole("button", { name: "刷新云文档" }).click();
  await expect.poll(() => service.visited.slice(-2)).toEqual(["/projects/plan", "/projects/plan"]);
  await until("the page anew", () => view.evaluate<boolean>("!globalThis.isEarlier").catch(() => false));
  await expect.poll(isShown).toBe(true);
  await view.evaluate(`void tessaryBridge.invoke("reload")`);
  await expect.poll(() => service.visited.at(-1)).toBe("/projects/plan?ticket=t2");
  await sidebarOf(page).getByRole("link", { name: "新建会话" }).click();
  await expect.poll(isShown).toBeUndefined();

  // A link to a cloud document opens it beside the thread. The person is signed in already.
  await chat.ask("方案在哪儿？", { text: `在这里：[新品发布方案](${service.origin}/plan)` });
  await page.getByRole("link", { name: "新品发布方案" }).click();
  await panelTab(page, "新品发布方案").waitFor();
  await expect.poll(isShown).toBe(true);
  expect(service.visited.at(-1)).toBe("/plan");
});
