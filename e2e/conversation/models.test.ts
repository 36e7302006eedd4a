import { expect, onTestFinished, test } from "vitest";
import { ScriptedModel } from "../../ai-core/testing/index.ts";
import { fillModelForm, offerFeatures, scriptedKeyStore, startLauncher } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";

test("a model is stored once it has answered, and is then edited, tested and deleted", async () => {
  const model = await ScriptedModel.start();
  onTestFinished(() => model.close());
  model.fallback = ({ apiKey }) => (apiKey.startsWith("good") ? { text: "好" } : { status: 401, error: "Bad key" });
  const home = testHome();
  const { window, page } = await startLauncher(home, { env: scriptedKeyStore(home) });
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const stored = async () => (await askBackend(page, "listModels", {})).models;

  // A key that was entered for one service isn't used for another.
  const form = await fillModelForm(page, model.url, { apiKey: "wrong-key" });
  const key = form.getByLabel("API Key");
  await form.getByRole("tab", { name: "模型服务商" }).click();
  await expect.poll(() => key.inputValue()).toBe("");
  await form.getByText("DeepSeek", { exact: true }).click();
  await key.fill("key-for-deepseek");
  await form.getByText("Kimi", { exact: true }).click();
  await expect.poll(() => key.inputValue()).toBe("");
  await form.getByRole("tab", { name: "自定义" }).click();
  await expect.poll(() => key.inputValue()).toBe("wrong-key");

  await form.getByText("更多", { exact: true }).click();
  await form.getByLabel("上下文长度").fill("64000");
  await button("测试并添加").click();
  await button("我已同意").waitFor();
  expect(model.requests).toEqual([]);
  await button("我已同意").click();
  await form.getByText("服务商拒绝了这个 API Key").waitFor();
  expect(await stored()).toEqual([]);

  await form.getByLabel("API Key").fill("good-key-number-0001");
  await button("测试并添加").click();
  await page.getByRole("row", { name: "small" }).getByText("64K").waitFor();

  // Two models with the same name but different keys are told apart by the end of the key.
  await fillModelForm(page, model.url, { apiKey: "good-key-number-0002" });
  await button("测试并添加").click();
  await button("仍然创建").click();
  await button("我已同意").click();
  await page.getByRole("row", { name: "…0002" }).waitFor();

  // With the same key, the person is led to the stored model, and needn't enter its key again.
  await fillModelForm(page, `${model.url}/`, { apiKey: "good-key-number-0001" });
  await button("测试并添加").click();
  await button("前往编辑").click();
  const editing = page.getByRole("dialog", { name: "编辑模型" });
  await editing.getByLabel("模型名称").fill("large");
  await editing.getByLabel("上下文长度").fill("");
  await button("保存").click();
  const large = page.getByRole("row", { name: "large" });
  await large.getByRole("button", { name: "测试连接" }).click();
  await large.getByText("连接正常").waitFor();
  expect(model.requests.at(-1)).toMatchObject({ apiKey: "good-key-number-0001", body: { model: "large" } });
  expect((await stored())[0]).not.toHaveProperty("contextWindow");

  // The page reads the edition's features only when it is loaded.
  const entry = { id: "m-1", name: "旧名", baseUrl: model.url };
  const list = [entry, { id: " " }, { ...entry, name: "深思一号", isReasoning: true }];
  await offerFeatures(window, "modelMarket");
  await window.route("**/api/maas-models", (route) => route.fulfill({ json: { list } }));
  await page.goto(page.url());
  await large.getByRole("button", { name: "删除" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "删除" }).click();
  await large.waitFor({ state: "detached" });

  await button("添加模型").click();
  await form.getByRole("radio", { name: "Norvane" }).check();
  await form.getByRole("checkbox", { name: "深思一号" }).click();
  await form.getByLabel("API Key").fill("good-key-of-the-market");
  await button("测试并添加").click();
  await button("我已同意").click();
  await expect
    .poll(stored)
    .toMatchObject([{ name: "small" }, { name: "m-1", serviceType: "maas", labels: ["深度思考"] }]);
  await page.getByRole("row", { name: "m-1" }).getByRole("button", { name: "编辑" }).click();
  await editing.getByRole("radio", { name: "Norvane" }).and(editing.locator(":checked")).waitFor();
  await editing.getByRole("combobox", { name: "模型" }).getByText("m-1").waitFor();
});
