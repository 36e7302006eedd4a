import { ScriptedModel } from "../../ai-core/testing/index.ts";
import { askBackend, startThread, storeModel } from "../conversation/behind-the-page.ts";
import {
  changeSetting,
  fillModelForm,
  offerFeatures,
  pickFromMenu,
  pickFromThreadMenu,
  pickFromUserMenu,
  resizeWindow,
  scriptedKeyStore,
  sidebarOf,
  startLauncher,
  threadListOf,
} from "../driver/index.ts";
import type { Walk } from "./camera.ts";

const TITLES = [
  "员工手册修订意见",
  "下周上海出差安排",
  "把产品发布会的讲稿改成十分钟以内的版本",
  "供应商报价对比",
  "周会纪要",
];

export const walk: Walk = async (home, camera) => {
  const model = await ScriptedModel.start();
  try {
    const screen = await startLauncher(home, { env: scriptedKeyStore(home) });
    const { window, page } = screen;
    const button = (name: string) => page.getByRole("button", { name, exact: true });
    const go = (path: string) => page.goto(new URL(path, page.url()).href);
    await resizeWindow(window, 1440, 900);
    await pickFromUserMenu(page, "模型管理");
    await page.getByText("还没有模型").waitFor();
    await camera.take(screen, "no-models");
    await button("添加模型").click();
    await page.getByRole("radio", { name: "DeepSeek" }).check();
    await button("测试并添加").click();
    await camera.take(screen, "model-form");
    await button("取消").click();
    const form = await fillModelForm(page, model.url, { name: "office-large" });
    await button("测试并添加").click();
    await button("我已同意").waitFor();
    await camera.take(screen, "model-consent");
    model.script({ status: 401, error: "Incorrect API key provided" }, { text: "好" });
    await button("我已同意").click();
    await form.getByText("服务商拒绝").waitFor();
    await camera.take(screen, "model-refused");
    await form.getByText("更多", { exact: true }).click();
    await form.getByLabel("上下文长度").fill("128000");
    await button("测试并添加").click();
    await form.waitFor({ state: "hidden" });
    await storeModel(page, model.url, "office-large", "another-key-of-hers-9032");
    await storeModel(page, "https://models.example.com/v1", "office-vision-preview");

    const ids: string[] = [];
    for (const title of TITLES) ids.push(await startThread(page, title));
    await askBackend(page, "changeThread", { params: { id: ids[0] ?? "" }, body: { pinned: true } });
    await askBackend(page, "changeThread", { params: { id: ids[3] ?? "" }, body: { favorited: true } });
    for (const [title, reply, mark] of [
      ["合同条款翻译", { status: 401 }, "上次回复出错"],
      ["第三季度经营分析", { text: "已完成。" }, "1 条未读回复"],
      ["年度总结演示文稿", { text: "正在整理", hold: true }, "进行中"],
    ] as const) {
      model.script(reply);
      await startThread(page, title, title);
      await threadListOf(page).getByLabel(mark).waitFor();
    }
    await go("/models");
    await page.getByText("office-vision-preview").waitFor();
    await camera.take(screen, "models");
    await changeSetting(page, "主题", "深色");
    await sidebarOf(page).getByRole("button", { name: "用户菜单" }).click();
    await page.getByRole("menuitem", { name: "设置" }).waitFor();
    await camera.take(screen, "user-menu-dark");
    await go("/");
    await changeSetting(page, "主题", "暖色");
    await threadListOf(page).getByRole("link", { name: "周会纪要" }).click();
    await threadListOf(page).getByRole("link", { name: "供应商" }).click({ button: "right" });
    await camera.take(screen, "row-menu-warm");
    await pickFromMenu(page, "批量管理");
    await threadListOf(page).getByRole("checkbox", { name: "下周" }).click();
    await camera.take(screen, "selecting-warm");
    await button("删除所选会话").click();
    await changeSetting(page, "主题", "商务");
    await pickFromUserMenu(page, "回收站");
    await camera.take(screen, "trash");
    await pickFromThreadMenu(page, "合同条款翻译", "归档");
    await pickFromUserMenu(page, "已归档");
    await page.getByRole("searchbox").fill("合同");
    await camera.take(screen, "archive-and-search");
    await go("/models");
    await resizeWindow(window, 800, 640);
    await offerFeatures(window, "cloudAccount");
    await page.getByText("office-vision-preview").waitFor();
    await camera.take(screen, "models-small");
    await window.routeWebSocket(/socket\.io/, (socket) => socket.close());
    await go("/models");
    await page.getByText("正在重新连接").waitFor();
    await camera.take(screen, "offline-small");
    await button("展开侧栏").click();
    await camera.take(screen, "floating-small");
    await pickFromUserMenu(page, "退出登录");
    await page.waitForURL("**/login");
    await button("进入 Lumaro").waitFor();
    await camera.take(screen, "login");
    await go("/nowhere");
    await button("返回首页").waitFor();
    await camera.take(screen, "not-found");
  } finally {
    await model.close();
  }
};
