import { PDF, png, REPORT, SCRIPT, SITE, threadWithFiles } from "../conversation/preview-samples.ts";
import { pickFromUserMenu, resizeWindow, startChat } from "../driver/index.ts";
import type { Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  const files = {
    "合同.pdf": PDF,
    "封面.png": png(1200, 675),
    "预算.xlsx": "PK",
    "报告.docx": REPORT,
    "汇总.py": SCRIPT,
  };
  const linked = [...Object.keys(files), "site/看板.html", "旧稿.txt"];
  const { panel, open, frame, tool, pdfShown } = await threadWithFiles(chat, { ...files, ...SITE }, linked);

  await open("合同.pdf");
  await pdfShown();
  await camera.take(chat, "pdf");
  await open("site/看板.html");
  await frame("看板.html").locator("canvas").waitFor();
  await camera.take(chat, "html");
  await open("封面.png");
  await panel.getByAltText("封面.png").waitFor();
  await camera.take(chat, "picture");
  await tool("全屏查看").click();
  await camera.take(chat, "picture-large");
  await window.keyboard.press("Escape");
  await open("预算.xlsx");
  await panel.getByText("暂不支持预览此类文件").waitFor();
  await camera.take(chat, "none");
  await open("旧稿.txt");
  await panel.getByRole("alert").waitFor();
  await camera.take(chat, "missing");
  await open("汇总.py");
  await panel.locator(".cm-line span").first().waitFor();
  await camera.take(chat, "code");
  await pickFromUserMenu(page, "主题", "深色");
  await panel.getByRole("textbox", { name: "汇总.py" }).press("ControlOrMeta+f");
  await panel.getByRole("textbox", { name: "查找" }).pressSequentially("totals");
  await camera.take(chat, "code-find-dark");
  await open("报告.docx");
  await frame("报告.docx").getByRole("link").first().waitFor();
  await camera.take(chat, "word-dark");
  await resizeWindow(window, 800, 640);
  await camera.take(chat, "word-dark-small");
};
