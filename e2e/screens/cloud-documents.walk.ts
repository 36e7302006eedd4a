/** The documents of the cloud service in the window, and the messages that are shown if they can't be displayed. */
import { openMorePage, openSettings, panelTab, sidebarOf, startChat, startDocumentService } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const service = await startDocumentService(home);
  const app = await startChat(home, service.env);
  app.launcher.program.process.once("exit", service.close);
  const { page, window } = app;
  await sidebarOf(page).waitFor();
  await service.offer(app.launcher);
  await page.goto(page.url());
  await openMorePage(page, "云文档");
  await page.getByText("正在打开云文档…").waitFor({ state: "attached" });
  await page.getByText("正在打开云文档…").waitFor({ state: "detached" });
  await camera.takeMain(app, "open", bySettings);
  await page.getByRole("button", { name: /^选择空间/ }).click();
  await page.getByText("市场部").waitFor();
  await camera.take(app, "spaces");
  await window.keyboard.press("Escape");
  await openSettings(page);
  await camera.take(app, "covered");
  await window.keyboard.press("Escape");

  const expired = { code: "TESSARY_AUTH_EXPIRED", error: "云文档登录已过期" };
  await window.route("**/api/cloud-documents/ticket", (route) => route.fulfill({ status: 403, json: expired }));
  await app.launcher.invoke({ channel: "tessary.close", payload: { clearSession: true } });
  await page.getByRole("button", { name: "刷新云文档" }).click();
  await page.getByText("云文档登录已过期").waitFor();
  await camera.takeMain(app, "expired", bySettings);

  await window.unroute("**/api/cloud-documents/ticket");
  await service.offer(app.launcher);
  await sidebarOf(page).getByRole("link", { name: "新建会话" }).click();
  await app.ask("方案在哪儿？", { text: `在这里：[新品发布方案](${service.origin}/plan)` });
  await page.getByRole("link", { name: "新品发布方案" }).click();
  await panelTab(page, "新品发布方案").waitFor();
  await page.getByText("正在打开云文档…").waitFor({ state: "detached" });
  await camera.take(app, "beside");
};
