import { writeFileSync } from "node:fs";
import { encode } from "fast-png";
import { expect, test } from "vitest";
import { noticed, offerWishes, pickFromUserMenu, sidebarOf, startLauncher } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("where there is a wish wall, wishes are made with pictures, backed, changed, rejected and deleted", async () => {
  const home = testHome();
  const app = await startLauncher(home);
  const { page, window } = app;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await sidebarOf(page).getByRole("button", { name: "用户菜单" }).click();
  await page.getByRole("menuitem", { name: "设置", exact: true }).waitFor();
  expect(await page.getByRole("menuitem", { name: "心愿墙" }).count()).toBe(0);
  await window.keyboard.press("Escape");

  const wishes = await offerWishes(app, [{ title: "表格里能画甘特图", boost_count: 12 }]);
  await page.goto(page.url());
  await pickFromUserMenu(page, "心愿墙");
  const cards = page.getByRole("list", { name: "心愿墙" }).getByRole("listitem");
  await button("助力 12：表格里能画甘特图").click();
  await button("已助力 13：表格里能画甘特图").waitFor();

  await button("发布心愿").click();
  const form = page.getByRole("dialog", { name: "发布心愿" });
  await form.getByRole("button", { name: "发布", exact: true }).click();
  for (const problem of ["请输入标题", "请选择类型", "请输入描述"]) await form.getByText(problem).waitFor();
  await form.getByRole("textbox", { name: "标题" }).fill("会议纪要自动分发");
  await form.getByRole("combobox", { name: "类型" }).click();
  await page.getByRole("option", { name: "体验改进" }).click();
  await form.getByRole("textbox", { name: "描述" }).fill("散会后发给每个人各自的待办");
  // The picture is noise, which PNG can't compress.
  const [width, height] = [900, 700];
  const data = Uint8Array.from({ length: width * height * 3 }, (_, at) => (Math.imul(at, 2654435761) >>> 13) & 255);
  writeFileSync(home.path("现场.png"), encode({ width, height, data, channels: 3 }));
  await form.locator("input[type=file]").setInputFiles(home.path("现场.png"));
  await form.getByRole("img", { name: "图片 1" }).waitFor();
  await form.getByRole("button", { name: "发布", exact: true }).click();
  await noticed(page, "心愿已发布");
  await expect.poll(() => cards.count()).toBe(2);
  expect(wishes[0]).toMatchObject({ title: "会议纪要自动分发", type: "improvement", images: [{ id: "new-0" }] });

  await button("编辑心愿：会议纪要自动分发").click();
  const editor = page.getByRole("dialog", { name: "编辑心愿" });
  await editor.getByRole("textbox", { name: "标题" }).fill("会议纪要自动发给参会人");
  await editor.getByRole("button", { name: "保存" }).click();
  await noticed(page, "心愿已更新");
  expect(wishes[0]).toMatchObject({ title: "会议纪要自动发给参会人", images: [{ id: "new-0" }] });

  await button("查看心愿：表格里能画甘特图").click();
  const detail = page.getByRole("dialog", { name: "表格里能画甘特图" });
  await detail.getByRole("combobox", { name: "更改状态" }).click();
  await page.getByRole("option", { name: "已驳回" }).click();
  const rejection = page.getByRole("dialog", { name: "驳回" });
  expect(await rejection.getByRole("button", { name: "确定" }).isDisabled()).toBe(true);
  await rejection.getByRole("textbox", { name: "驳回原因" }).fill("图表里已经有了");
  await rejection.getByRole("button", { name: "确定" }).click();
  await detail.getByText("驳回原因：图表里已经有了").waitFor();
  await window.keyboard.press("Escape");
  await cards.getByText("已驳回").waitFor();

  await button("删除心愿：会议纪要自动发给参会人").click();
  await page.getByRole("alertdialog", { name: "删除心愿" }).getByRole("button", { name: "确定" }).click();
  await expect.poll(() => cards.count()).toBe(1);
});
