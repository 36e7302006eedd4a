/** The screens that only exist in an ordinary browser, without the desktop. */
import { mkdirSync, rmSync } from "node:fs";
import {
  addModel,
  openAddition,
  openMorePage,
  startDocumentService,
  startLoneBackend,
  startScriptedModel,
} from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  for (const name of ["Desktop", "Documents", "资料/合同", "资料/报价/2026", "资料/客户回访", "下载"])
    mkdirSync(home.path(name), { recursive: true });
  const { model, env } = await startScriptedModel(home);
  const service = await startDocumentService(home);
  const lone = await startLoneBackend(home, env);
  const { page, window } = lone;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  try {
    model.script({ text: "好" });
    await addModel(page, model.url);
    const browse = async () => {
      await openAddition(page, "选择工作文件夹");
      await button("选择电脑上的文件夹…").click();
    };
    await browse();
    await button("资料").click();
    await button("合同").waitFor();
    await camera.take(lone, "folders");
    await button("报价").click();
    await button("2026").waitFor();
    await button("确定").click();
    await page.getByRole("dialog", { name: "选择文件夹" }).waitFor({ state: "hidden" });
    await bySettings(lone, "dark");
    await browse();
    await button("主目录").click();
    await button("当前项目").waitFor();
    await camera.take(lone, "folders-dark");
    await window.keyboard.press("Escape");
    rmSync(home.path("资料/报价"), { recursive: true });
    await bySettings(lone, "light");
    await window.setViewportSize({ width: 800, height: 640 });
    await browse();
    await page.getByText("配置路径不可用").waitFor();
    await camera.take(lone, "folders-gone-small");
    await window.keyboard.press("Escape");
    await service.offer(lone);
    await page.goto(page.url());
    await openMorePage(page, "云文档");
    await button("在浏览器中打开").waitFor();
    await camera.take(lone, "documents-small");
  } finally {
    await lone.end();
    await model.close();
    service.close();
  }
};
