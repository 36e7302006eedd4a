import { decode } from "fast-png";
import { budgetWorkbook } from "../../renderer/previews/workbook/testing/budget.ts";
import { weeklyReport } from "../../renderer/previews/workbook/testing/weekly-report.ts";
import { PDF, png, REPORT, SCRIPT, SITE, threadWithFiles } from "../conversation/preview-samples.ts";
import { changeSetting, panelTab, resizeWindow, startChat, until } from "../driver/index.ts";
import type { Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  // Without this setting, the workbook would be opened in its editor.
  const chat = await startChat(home, { QUORVEL_XLSX_SURFACE_MODE: "off" });
  const { page, window } = chat;
  const files = {
    "合同.pdf": PDF,
    "封面.png": png(1200, 675),
    "预算.xlsx": budgetWorkbook(),
    "周报.xlsx": weeklyReport(),
    "资料.zip": "PK",
    "报告.docx": REPORT,
    "汇总.py": SCRIPT,
  };
  const linked = [...Object.keys(files), "site/看板.html", "旧稿.txt"];
  const { panel, open, frame, tool, pdfShown } = await threadWithFiles(chat, { ...files, ...SITE }, linked);

  await open("合同.pdf");
  await pdfShown();
  // The viewer shows its dark background before the page.
  await until("the page of the PDF", async () => {
    const { data } = decode(await window.screenshot({ clip: { x: 1100, y: 600, width: 1, height: 1 } }));
    return data[0] === 255;
  });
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
  await panel.getByRole("img", { name: "预算与实际" }).waitFor();
  await camera.take(chat, "workbook");
  await open("周报.xlsx");
  await frame("周报.xlsx").getByText("华南连续三周下滑").waitFor();
  await camera.take(chat, "workbook-drawings");
  await open("资料.zip");
  await panel.getByText("暂不支持预览此类文件").waitFor();
  await camera.take(chat, "none");
  await open("旧稿.txt");
  await panel.getByRole("alert").waitFor();
  await camera.take(chat, "missing");
  await open("汇总.py");
  await panel.locator(".cm-line span").first().waitFor();
  await camera.take(chat, "code");
  await changeSetting(page, "主题", "深色");
  await panel.getByRole("textbox", { name: "汇总.py" }).press("ControlOrMeta+f");
  await panel.getByRole("textbox", { name: "查找" }).pressSequentially("totals");
  await camera.take(chat, "code-find-dark");
  await open("预算.xlsx");
  await panel.getByRole("grid").press("ControlOrMeta+f");
  await panel.getByRole("textbox", { name: "在工作簿中查找" }).pressSequentially("部");
  await panel.getByRole("status").getByText("共").waitFor();
  await camera.take(chat, "workbook-find-dark");
  await panel.getByRole("textbox", { name: "在工作簿中查找" }).press("Escape");
  await open("周报.xlsx");
  await frame("周报.xlsx").getByText("华南连续三周下滑").waitFor();
  await camera.take(chat, "workbook-drawings-dark");
  await open("报告.docx");
  await frame("报告.docx").getByRole("link").first().waitFor();
  await camera.take(chat, "word-dark");
  await resizeWindow(window, 800, 640);
  await camera.take(chat, "word-dark-small");
  await panelTab(page, "预算.xlsx").click();
  await panel.getByRole("gridcell").first().waitFor();
  await camera.take(chat, "workbook-dark-small");
};
