/** The list of messaging platforms, and the dialogs that connect them. */
import { changeSetting, offerChannels, openMorePage, resizeWindow, startLauncher } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const launcher = await startLauncher(home);
  const { page, window } = launcher;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const card = (name: string) => page.getByRole("listitem").filter({ has: page.getByText(name, { exact: true }) });
  const cloud = await offerChannels(window);
  await page.goto(page.url());
  await openMorePage(page, "渠道");
  await card("飞书").waitFor();
  await camera.takeMain(launcher, "list", bySettings);

  await card("飞书").getByRole("button", { name: "连接" }).click();
  await button("保存并连接").click();
  await camera.take(launcher, "fields");
  await page.getByLabel("App ID").fill("cli_a1b2");
  await page.getByLabel("App Secret").fill("secret");
  await button("测试连接").click();
  await page.getByText("已识别 云岭助手").waitFor();
  await camera.take(launcher, "tested");
  await window.keyboard.press("Escape");

  await card("企业微信").getByRole("button", { name: "连接" }).click();
  await camera.take(launcher, "wecom");
  await button("生成二维码").click();
  await page.getByRole("img", { name: "企业微信授权二维码" }).waitFor();
  await camera.take(launcher, "wecom-code");
  cloud.scan = "authorized";
  await page.getByRole("strong").getByText("企业微信已连接").waitFor();
  await camera.take(launcher, "wecom-connected");
  await button("解绑").click();
  await button("生成二维码").waitFor();
  await page.getByRole("tab", { name: "手动配置" }).click();
  await camera.take(launcher, "wecom-bot");
  await window.keyboard.press("Escape");

  cloud.scan = "scanned";
  await changeSetting(page, "主题", "深色");
  await resizeWindow(window, 800, 640);
  await card("微信").getByRole("button", { name: "连接" }).click();
  await button("生成二维码").click();
  await page.getByText("已扫码，请在手机上确认").waitFor();
  await camera.take(launcher, "weixin-dark-small");
};
