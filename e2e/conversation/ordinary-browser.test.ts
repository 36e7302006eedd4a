import { mkdirSync } from "node:fs";
import { expect, onTestFinished, test } from "vitest";
import { addModel, noticed, openAddition, startLoneBackend, startScriptedModel } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("without the desktop, the page itself lets a person pick the folder to work in", async () => {
  const home = testHome();
  const { model, env } = await startScriptedModel(home);
  onTestFinished(() => model.close());
  const { page, end } = await startLoneBackend(home, env);
  onTestFinished(end);
  model.script({ text: "好" });
  await addModel(page, model.url);
  for (const name of ["资料/报价/2026", "资料/合同"]) mkdirSync(home.path(name), { recursive: true });
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  const browse = async () => {
    await openAddition(page, "选择工作文件夹");
    await button("选择电脑上的文件夹…").click();
  };
  await browse();
  const dialog = page.getByRole("dialog", { name: "选择文件夹" });
  const folders = dialog.getByRole("list", { name: "文件夹" });
  const confirm = dialog.getByRole("button", { name: "确定" });
  // With the keyboard, the focus moves to the first folder of each list.
  await folders.getByRole("button", { name: "资料" }).press("Enter");
  await expect.poll(() => folders.locator(":focus").textContent()).toBe("报价");
  await folders.getByRole("button", { name: "合同" }).click();
  await folders.getByText("这里没有文件夹").waitFor();
  await dialog.getByRole("button", { name: "主目录" }).click();
  await folders.getByRole("button", { name: "资料" }).waitFor();
  // The home folder is refused, because agents could read everything that the person has.
  await confirm.click();
  await noticed(page, "请选择一个只放相关资料的文件夹");
  // People double-click on folders as in file managers. The second click must not open the folder that is then under
  // the pointer.
  await folders.getByRole("button", { name: "资料" }).dblclick({ delay: 100 });
  await folders.getByRole("button", { name: "报价" }).click();
  await folders.getByRole("button", { name: "2026" }).waitFor();
  await confirm.click();
  await dialog.waitFor({ state: "hidden" });
  await page.getByRole("button", { name: /报价/ }).waitFor();
  expect(await dialog.count()).toBe(0);
});
