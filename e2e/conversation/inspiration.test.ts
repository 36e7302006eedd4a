import { expect, test } from "vitest";
import { compose, fillOpenModelForm, sidebarOf, startChat, startChatWithoutModel } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("an example case fills the composer, its blanks can be changed, and an undo restores the earlier draft", async () => {
  const chat = await startChat(testHome());
  const { page, editor, model, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await chat.write("写到一半的话");
  await button("创建同款季度经营汇报").click();
  await button("专家：办公助理").waitFor();
  await expect.poll(() => editor.textContent()).toContain("经营汇报");
  await window.keyboard.press("ControlOrMeta+z");
  await expect.poll(() => editor.textContent()).toBe("写到一半的话");

  await button("预览销售业绩看板").click();
  const shown = page.getByRole("dialog", { name: "销售业绩看板" });
  await shown.getByRole("gridcell", { name: "江以宁" }).waitFor();
  await shown.getByRole("button", { name: "创建同款" }).click();
  await expect.poll(() => editor.textContent()).toContain("销售业绩表");
  await expect
    .poll(() => page.getByRole("textbox", { name: "华东区" }).evaluate((blank) => blank.matches(":focus")))
    .toBe(true);
  await compose(window, ["hua", "华南"], "华南区");
  // Enter leaves the blank, and doesn't send the message.
  await window.keyboard.press("Enter");
  await expect.poll(() => editor.evaluate((box) => box.matches(":focus"))).toBe(true);
  model.fallback = { text: "好的" };
  await button("发送").click();
  await chat.replies.getByText("好的").waitFor();
  const [request] = model.requests;
  expect(request?.system).toContain("办公助理");
  expect(request?.userTexts.at(-1)).toMatch(/做一份华南区 9 月的销售业绩表[\s\S]*xlsx-craft/);
});

test("example cases are searched by keyboard, and one that is sent without a model is sent once there is one", async () => {
  const chat = await startChatWithoutModel(testHome());
  const { page, window } = chat;
  const titles = () => page.getByRole("list", { name: "灵感案例" }).getByRole("heading").allTextContents();
  await sidebarOf(page).getByRole("link", { name: "灵感案例", exact: true }).click();
  await page.getByRole("heading", { level: 1, name: "灵感案例" }).waitFor();
  await page.getByRole("tab", { name: "汇报总结" }).focus();
  await expect.poll(titles).toEqual(["季度经营汇报", "部门周报", "会议纪要", "年终述职报告"]);
  await page.getByRole("textbox", { name: "搜索案例" }).fill("述职");
  await expect.poll(titles).toEqual(["年终述职报告"]);
  const preview = page.getByRole("button", { name: "预览年终述职报告" });
  await preview.press("Enter");
  await page.getByRole("img", { name: "全年三项目标全部完成 2" }).waitFor();
  await window.keyboard.press("Escape");
  await preview.and(page.locator(":focus")).waitFor();
  await page.getByRole("button", { name: "创建同款年终述职报告" }).press("Enter");
  await expect.poll(() => chat.editor.textContent()).toContain("述职报告");
  await page.getByRole("button", { name: "风格：墨蓝" }).waitFor();
  await page.getByRole("button", { name: "发送", exact: true }).click();
  chat.model.script({ text: "好" }, { text: "先看看材料。" });
  const form = await fillOpenModelForm(page, chat.model.url);
  await form.getByRole("button", { name: "测试并添加" }).click();
  await page.getByRole("button", { name: "我已同意" }).click();
  await chat.replies.getByText("先看看材料。").waitFor();
  expect(await chat.questions.textContent()).toContain("述职报告");
});

test("if the cases can't be loaded, one can still write, and show them again", async () => {
  const chat = await startChat(testHome());
  const { page, window } = chat;
  const styles = "**/assets/search-field-*.css";
  await window.route(styles, (route) => route.abort());
  await page.evaluate("void location.reload()");
  const showAgain = page.getByRole("alert").getByRole("button", { name: "重新显示" });
  await showAgain.waitFor();
  await chat.write("还能写");
  await window.unroute(styles);
  await showAgain.click();
  await page.getByRole("region", { name: "灵感案例" }).waitFor();
  await expect.poll(() => chat.editor.textContent()).toBe("还能写");
});
