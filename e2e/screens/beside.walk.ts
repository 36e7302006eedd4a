/** An agent creates a presentation beside its conversation. The picture "made" is used in the README. */
import { deferred } from "../../shared/index.ts";
import {
  changeSetting,
  closeDialogOf,
  editorInPanel,
  fileCards,
  offerShares,
  panelOf,
  pickAttachments,
  resizeWindow,
  startChatWithoutModel,
  uploadsEnded,
} from "../driver/index.ts";
import { REVIEW_CALLS } from "./agent-deck.ts";
import type { Walk } from "./camera.ts";

const FIGURES = "季度,收入（亿元）\n去年 Q3,3.0\n去年 Q4,3.2\n今年 Q1,3.4\n今年 Q2,3.7\n今年 Q3,4.2";

const ANSWER = `做好了，共四页，每页只讲一个结论：

- **增长**：收入 4.2 亿元，同比增长 40%
- **区域**：华东占四成，华北尚未达标
- **计划**：第四季度分三步推进

图表都可以直接编辑。想调整哪一页，告诉我就行。`;

export const walk: Walk = async (home, camera) => {
  const chat = await startChatWithoutModel(home);
  await chat.addModel("office-pro");
  const { launcher, window } = chat;
  const button = (name: string | RegExp) => panelOf(chat.page).getByRole("button", { name });
  await chat.page.getByText("模型接入成功").waitFor({ state: "hidden" });
  await pickAttachments(chat, { "三季度经营数据.csv": FIGURES });
  await uploadsEnded(chat);

  const pause = deferred<void>();
  chat.model.script(
    { toolCalls: [{ name: "read_file", input: { path: "input/三季度经营数据.csv" } }, ...REVIEW_CALLS.slice(0, 3)] },
    { toolCalls: REVIEW_CALLS.slice(3), hold: pause.promise },
    { text: ANSWER },
  );
  await chat.send("做一份给管理层的三季度回顾");
  const editor = await editorInPanel(launcher, "三季度经营回顾");
  await editor.page.getByText("共 2 张").waitFor();
  await camera.take(chat, "making");
  pause.resolve();
  await fileCards(chat)
    .getByTitle(/^PowerPoint \|/)
    .waitFor();
  await chat.idle();
  await editor.page.getByText("AI 正在编辑").waitFor({ state: "hidden" });
  await editor.page.getByRole("treeitem").nth(1).click();
  await editor.page.getByText("第 2 张，").waitFor();
  await editor.click([700, 152]);
  await editor.page.getByRole("tab", { name: "形状格式" }).waitFor();
  await camera.take(editor, "made");

  await offerShares(chat);
  await editorInPanel(launcher, "三季度经营回顾");
  await button("分享").first().click();
  await chat.page.getByRole("img", { name: "微信小程序码" }).waitFor();
  await camera.take(chat, "share");
  await chat.page.getByRole("dialog").getByRole("button", { name: "关闭" }).click();

  await changeSetting(chat.page, "主题", "深色");
  await editor.page.locator("html[data-ui-theme=dark]").waitFor();
  chat.model.script({ toolCalls: REVIEW_CALLS.slice(4) }, { text: "正在调整最后一页。", hold: true });
  await chat.send("把计划再做一页备选");
  await chat.list.getByText("正在调整").waitFor();
  await button(/^关闭 /).click();
  await editor.button("仍要关闭").waitFor();
  await camera.take(editor, "in-use-dark");
  await editor.button("仍要关闭").press("Enter");
  const question = await closeDialogOf(launcher);
  await camera.take({ window, page: question }, "blocked-dark");
  await question.getByRole("button", { name: "取消" }).press("Enter");
  await chat.stopButton.click();
  await chat.idle();

  await changeSetting(chat.page, "主题", "商务");
  await button("全屏预览").click();
  await editor.page.getByText("替换", { exact: true }).waitFor();
  await camera.take(chat, "full-screen");
  await button("退出全屏").click();

  await resizeWindow(window, 800, 640);
  // In a narrow editor, only the tab shows the file's name.
  await editor.page.getByText("三季度经营回顾.pptx").waitFor({ state: "hidden" });
  await camera.take(editor, "small");
  await chat.page.getByRole("button", { name: "用户菜单" }).press("Enter");
  await chat.page.getByRole("menu").waitFor();
  await camera.take(chat, "menu-small");
};
