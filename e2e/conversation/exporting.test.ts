/** Saves an answer as a file, and checks that other programs can open it. */
import { existsSync, readFileSync } from "node:fs";
import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import { fileCards, noticed, panelOf, pickFromMenu, pickPath, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { BLOCKS, DRAWINGS, PROSE } from "./rich-samples.ts";

test("an answer becomes a Word file and a PDF, with its drawings in them", async () => {
  const home = testHome();
  const chat = await startChat(home);
  await chat.ask("总结第三季度的经营情况", { text: `${PROSE}\n\n${DRAWINGS}\n\n${BLOCKS}` });

  async function exportAs(format: "Word" | "PDF", name: string, outcome = "已导出"): Promise<string> {
    await chat.replies.getByRole("button", { name: "导出", exact: true }).click();
    await pickFromMenu(chat.page, `导出为 ${format}`);
    await pickPath(chat.window, home.path(name));
    await noticed(chat.page, outcome);
    return home.path(name);
  }
  const parts = unzipSync(readFileSync(await exportAs("Word", "小结.docx")));
  expect(strFromU8(parts["word/document.xml"] ?? new Uint8Array())).toContain("第三季度经营小结");
  expect(Object.keys(parts).filter((name) => name.endsWith(".png"))).toHaveLength(5);
  const pdf = readFileSync(await exportAs("PDF", "小结.pdf"), "latin1");
  expect(pdf.slice(0, 5)).toBe("%PDF-");
  expect(pdf.match(/\/Subtype\s*\/Image/g)?.length).toBeGreaterThanOrEqual(5);
  // The name itself is valid, but too long for the suffix that saving adds to it for a while.
  expect(existsSync(await exportAs("Word", `${"长".repeat(80)}.docx`, "文件没有保存"))).toBe(false);
});

test("a report becomes a Word file from where it is read", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const report = { path: "output/季度分析.md", content: "# 季度分析\n\n华东增长最快。[[1]](https://example.com/a)" };
  await chat.ask("写一份报告", { toolCalls: [{ name: "write_file", input: report }] }, { text: "写好了。" });
  await fileCards(chat).click();
  await panelOf(chat.page).getByRole("button", { name: "导出", exact: true }).click();
  await pickFromMenu(chat.page, "导出为 Word");
  await pickPath(chat.window, home.path("分析.docx"));
  await noticed(chat.page, "已导出");
  const parts = unzipSync(readFileSync(home.path("分析.docx")));
  expect(strFromU8(parts["word/document.xml"] ?? new Uint8Array())).toMatch(/华东增长最快。.*来源.*example\.com\/a/s);
});
