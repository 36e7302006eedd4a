import { expect, onTestFinished, test } from "vitest";
import { SCRIPTED_HOST } from "../../ai-core/testing/index.ts";
import { startProxy } from "../../backend/network/testing/proxy-server.ts";
import { Chat, noticed, openSettings, restart, sidebarOf, startChatWithoutModel } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend, storeModel } from "./behind-the-page.ts";

test("an office's proxy is set from the thread that failed without it, and outlasts a restart", async () => {
  const chat = await startChatWithoutModel(testHome());
  const proxy = await startProxy({ targetPort: chat.model.port, login: "li.na:pr0xy-s3cret" });
  onTestFinished(() => proxy.close());
  await sidebarOf(chat.page).waitFor();
  await storeModel(chat.page, `https://${SCRIPTED_HOST}/v1`, "office");
  await chat.reload();

  const settings = await openSettings(chat.page, "网络");
  const save = () => settings.getByRole("button", { name: "保存" }).click();
  const field = (name: string) => settings.getByRole("textbox", { name, exact: true });
  await settings.getByRole("radio", { name: "自定义" }).check();
  await save();
  await settings.getByText("主机名不能为空").waitFor();
  await field("主机名").fill("127.0.0.1");
  await field("端口").fill(`${proxy.port}`);
  await field("端口").press("Enter");
  await noticed(chat.page, "代理设置已保存");
  await settings.getByRole("button", { name: "关闭" }).click();

  await chat.send("在吗");
  await chat.list.getByText("代理服务器要求登录").waitFor();
  await chat.list.getByRole("button", { name: "代理设置" }).click();
  await settings.getByRole("checkbox", { name: "代理服务器需要登录" }).click();
  await field("用户名").fill("li.na");
  await save();
  await settings.getByText("密码不能为空").waitFor();
  await field("密码").fill("pr0xy-s3cret");
  await save();
  await expect.poll(() => field("密码").inputValue()).toBe("");
  await settings.getByRole("tab", { name: "通用" }).click();
  await settings.getByRole("switch", { name: "切换生成式UI" }).click();
  await expect.poll(() => askBackend(chat.page, "generativeUi", {})).toMatchObject({ enabled: false });
  await settings.getByRole("button", { name: "关闭" }).click();

  chat.model.script({ text: "我在。" });
  await chat.list.getByRole("button", { name: "重试" }).click();
  await chat.list.getByText("我在。").waitFor();
  expect(proxy.asked.at(-1)).toBe(`CONNECT ${SCRIPTED_HOST}:443`);
  expect(chat.model.requests.at(-1)?.system).not.toContain("a2ui");

  const again = new Chat(await restart(chat.launcher), chat.model);
  expect(again.launcher.log).toContain(`[proxy-hint] proxy — 127.0.0.1:${proxy.port}`);
});
