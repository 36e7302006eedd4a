/** The skills in the extension centre: the list, a new skill, and its content. */
import { TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import { openMorePage, resizeWindow, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

const DOCUMENT = `---
name: 周报
description: 把一周的零散记录整理成部门周报，突出进展、风险和下周计划。写周报、汇总工作记录时使用。
author: 经营管理部
version: 1.2
category: 写作
---
# 部门周报

先读 \`input/\` 里的记录，再按 [范例](docs/范例.md) 的结构写 ![标志](docs/logo.png)。

1. **本周进展**：只写有结果的事，一件一行，数字在前。
2. **风险**：写清影响和需要谁来决定。
3. **下周计划**：不超过五条。

| 栏目 | 字数 |
| --- | ---: |
| 进展 | 200 |
| 风险 | 100 |

数据用 [汇总脚本](scripts/sum.py) 的口径计算。`;

const SCRIPT = `"""Sums the hours of each project."""
import csv
import sys


def hours(path: str) -> dict[str, float]:
    total: dict[str, float] = {}
    with open(path, encoding="utf-8") as file:
        for row in csv.DictReader(file):
            total[row["project"]] = total.get(row["project"], 0) + float(row["hours"])
    return total


print(hours(sys.argv[1]))
`;

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const takeMain = (name: string) => camera.takeMain(chat, name, bySettings);

  await openMorePage(page, "扩展中心");
  await page.getByRole("link", { name: "演示文稿制作" }).waitFor();
  await camera.take(chat, "first");
  await button("添加技能").click();
  await camera.take(chat, "add");
  home.write("weekly/SKILL.md", DOCUMENT);
  home.write("weekly/docs/范例.md", "# 范例\n\n- 8 月销售额 1,520 万，比上周多 4%。");
  home.write("weekly/scripts/sum.py", SCRIPT);
  home.write("weekly/docs/logo.png", TINY_PNG);
  await page.locator("input[webkitdirectory]").setInputFiles(home.path("weekly"));
  await page.getByText("共 4 个文件").waitFor();
  await camera.take(chat, "add-chosen");
  await button("weekly/scripts/sum.py").click();
  await camera.take(chat, "add-look");
  await chat.window.keyboard.press("Escape");
  await resizeWindow(chat.window, 800, 640);
  await camera.take(chat, "add-chosen-small");
  await resizeWindow(chat.window, 1440, 900);
  await button("添加").click();
  await page.getByRole("link", { name: "周报" }).waitFor();
  await page.getByText("技能“周报”已添加").waitFor({ state: "hidden" });
  await takeMain("list");
  await button("添加技能").click();
  await page.locator("input[webkitdirectory]").setInputFiles(home.path("weekly"));
  await button("添加").click();
  await page.getByText("已有同名技能").waitFor();
  await camera.take(chat, "add-again");
  await button("取消并改名").click();
  await button("取消").click();
  await page.getByRole("switch", { name: "启用技能“演示文稿制作”" }).click();
  await camera.take(chat, "list-off");

  await openMorePage(page, "专家");
  await button("新建专家").click();
  await button("选择技能").click();
  await page.getByRole("checkbox", { name: "周报" }).click();
  await page.getByRole("checkbox", { name: "表格制作与分析" }).click();
  await camera.take(chat, "of-expert-choice");
  await button("确定").click();
  await page.getByRole("textbox", { name: "名称" }).fill("周报专家");
  await button("选择技能").scrollIntoViewIfNeeded();
  await camera.take(chat, "of-expert-form");
  await button("创建").click();
  await page.getByRole("heading", { name: "周报专家" }).waitFor();
  await camera.take(chat, "of-expert");

  await page.getByRole("link", { name: "周报", exact: true }).click();
  await page.getByRole("heading", { name: "部门周报" }).waitFor();
  await takeMain("detail");
  await button("sum.py").click();
  await page.getByText("Sums the hours").waitFor();
  await camera.take(chat, "detail-script");
  await page.getByRole("link", { name: "技能", exact: true }).click();
  await page.getByRole("tab", { name: "我的" }).click();
  await page.getByRole("textbox", { name: "搜索技能" }).fill("合同");
  await camera.take(chat, "nothing");
};
