/** Attachments before and after they are sent, the cards of files from an agent, and the list of a thread's files. */
import {
  changeSetting,
  draftAttachments,
  dragAttachments,
  fileCards,
  panelOf,
  pastePicture,
  resizeWindow,
  startChat,
  uploadsEnded,
} from "../driver/index.ts";
import type { Walk } from "./camera.ts";

const FIGURES = "区域,销售额,同比\n华东,4820,18.2%\n华南,3150,9.6%\n华北,2270,-4.1%";

const RESULTS = {
  "output/三季度销售报告.md": "# 三季度销售报告\n\n总销售额 **10,240 万元**，同比增长 10.1%。",
  "output/各区域销售额与同比增长明细（含渠道调整说明）.csv": FIGURES,
  "output/看板.html": "<h1>销售看板</h1>",
};

const SONG = {
  "output/片头.ogg": "OggS",
  "output/片头.svg": `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 4"><path d="M0 0h4v4H0z" fill="#345"/><circle cx="2" cy="2" r="1" fill="#fb6"/></svg>`,
};

const write = ([path, content]: [string, string]) => ({ name: "write_file", input: { path, content } });

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const button = (name: string) => chat.page.getByRole("button", { name, exact: true });
  await pastePicture(chat);
  const drop = await dragAttachments(chat, { "三季度销售.csv": FIGURES, "经销商拜访纪要.txt": "…", "会议.mp4": "" });
  await camera.take(chat, "drag");
  await drop();
  await draftAttachments(chat).nth(2).waitFor();
  await uploadsEnded(chat);
  await chat.editor.fill("根据这些材料写一份报告，再做几页幻灯片");
  await camera.take(chat, "draft");

  const pages = [1, 2, 3, 4].map((n) => write([`output/季度汇报/pages/page-${n}.html`, `<h1>第 ${n} 页</h1>`]));
  await chat.ask(
    "根据这些材料写一份报告，再做几页幻灯片",
    { toolCalls: [...pages, ...Object.entries(RESULTS).map(write)] },
    { toolCalls: [{ name: "send_file_to_user", input: { paths: Object.keys(RESULTS) } }] },
    { text: "报告、明细和看板都在下面，幻灯片共四页。" },
  );
  await panelOf(chat.page).getByText("总销售额").waitFor();
  await camera.take(chat, "delivered");
  await button("关闭预览").click();
  await button("会话文件").click();
  await button("看板.html").waitFor();
  await camera.take(chat, "results");
  await chat.page.getByRole("tab", { name: "全部文件" }).click();
  await button("固定到侧栏").click();
  await chat.page.getByRole("dialog").waitFor({ state: "hidden" });
  await button("季度汇报").click();
  await changeSetting(chat.page, "主题", "深色");
  await camera.take(chat, "tree-dark");
  await changeSetting(chat.page, "主题", "商务");
  await resizeWindow(chat.window, 800, 640);
  await button("会话文件").click();
  await chat.page.getByRole("dialog").getByText("看板.html").waitFor();
  await camera.take(chat, "tree-small");
  await chat.window.keyboard.press("Escape");
  await fileCards(chat).getByRole("button", { name: "看板.html 的更多操作" }).click();
  await chat.page.getByRole("menu").waitFor();
  await camera.take(chat, "menu-small");
  await chat.window.keyboard.press("Escape");

  await chat.ask(
    "再配一段片头音乐",
    { toolCalls: Object.entries(SONG).map(write) },
    { toolCalls: [{ name: "send_file_to_user", input: { paths: Object.keys(SONG) } }] },
    { text: "片头音乐在这里。" },
  );
  await fileCards(chat).locator("audio").waitFor();
  await camera.take(chat, "audio-small");
};
