/** The settings, and the messages that are shown if a proxy is missing. */
import { askBackend, storeModel } from "../conversation/behind-the-page.ts";
import { changeSetting, openSettings, resizeWindow, sidebarOf, startChat } from "../driver/index.ts";
import type { Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  await sidebarOf(page).getByRole("button", { name: "用户菜单" }).click();
  await page.getByRole("menuitem", { name: "设置" }).waitFor();
  await camera.take(chat, "user-menu");
  await window.keyboard.press("Escape");

  const settings = await openSettings(page);
  const button = (name: string) => settings.getByRole("button", { name });
  const tab = (name: string) => settings.getByRole("tab", { name }).click();
  const field = (name: string) => settings.getByRole("textbox", { name, exact: true });
  await settings.getByText("生成式UI").waitFor();
  await camera.take(chat, "general");
  await tab("网络");
  await settings.getByText("系统没有设置代理").waitFor();
  await camera.take(chat, "proxy-system");
  await settings.getByRole("radio", { name: "自定义" }).check();
  await settings.getByRole("checkbox", { name: "代理服务器需要登录" }).click();
  await field("主机名").fill("http://proxy.example.com");
  await field("端口").fill("8080");
  await button("保存").click();
  await camera.take(chat, "proxy-wrong");
  await field("主机名").fill("127.0.0.1");
  await field("端口").fill("9");
  await field("用户名").fill("li.na");
  await field("密码").fill("pr0xy-s3cret");
  await button("保存").click();
  await page.getByText("代理设置已保存").waitFor();
  await camera.take(chat, "proxy-saved");
  await tab("安全中心");
  await settings.getByText("没有长期授权").waitFor();
  await camera.take(chat, "security");
  await button("关闭").click();

  const [model] = (await askBackend(page, "listModels", {})).models;
  if (model) await askBackend(page, "deleteModel", { params: { id: model.id } });
  await storeModel(page, "https://models.example.com/v1", "office-large");
  await chat.reload();
  await chat.send("把这份周报改成一页");
  await chat.list.getByRole("button", { name: "代理设置" }).waitFor();
  await camera.take(chat, "thread-without-way");

  await changeSetting(page, "主题", "深色");
  await resizeWindow(window, 800, 640);
  await openSettings(page);
  for (const name of ["通用", "网络", "安全中心"]) {
    await tab(name);
    await camera.take(chat, `${name}-dark-small`);
  }
};
