import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync } from "node:fs";
import { decode } from "fast-png";
import { afterAll, expect, test } from "vitest";
import { buildDeck, solidFillXml, TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import { answerDialog, openDeck, pickPath, type SlidesEditor } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";
import { testHome } from "../driver/test-home.ts";

afterAll(endSlides);

/** A deck of the format 4:3. Slide n is filled with a red of the value n, and the second slide is hidden. */
function shadedDeck(count: number): Uint8Array {
  const slides = Array.from({ length: count }, (_, index) => ({
    background: `<p:bg><p:bgPr>${solidFillXml(`${(index + 1).toString(16).padStart(2, "0")}80C0`)}</p:bgPr></p:bg>`,
    attributes: index === 1 ? 'show="0"' : "",
  }));
  return buildDeck({ slides, size: { cx: 9_144_000, cy: 6_858_000 } });
}

async function fileMenu(editor: SlidesEditor, entry: string): Promise<void> {
  await editor.button("文件").click();
  await editor.choose(entry);
}

const status = ({ page }: SlidesEditor, text: string) => page.getByTestId("status").getByText(text).waitFor();

test("exports contain the visible slides in their proportions, and are written only where the person chose", async () => {
  const home = testHome();
  const editor = await openNextDeck(shadedDeck(4));
  mkdirSync(home.path("out"));
  await fileMenu(editor, "导出为图片…");
  await pickPath(editor.window, home.path("out"), "folder");
  await status(editor, "已导出 3 张图片");
  const pictures = readdirSync(home.path("out")).map((name) => {
    const { width, height, data } = decode(readFileSync(home.path(`out/${name}`)));
    return [name, width, height, data[0]];
  });
  expect(pictures).toEqual([
    ["deck-01.png", 1920, 1440, 1],
    ["deck-02.png", 1920, 1440, 3],
    ["deck-03.png", 1920, 1440, 4],
  ]);

  await fileMenu(editor, "导出为图片…");
  await pickPath(editor.window, home.path("out"), "folder");
  await answerDialog(editor.window, "取消");
  await status(editor, "已取消导出");

  await fileMenu(editor, "导出为 PDF…");
  await pickPath(editor.window, home.path("deck.pdf"));
  await status(editor, "已导出 PDF");
  const pdf = readFileSync(home.path("deck.pdf"), "latin1");
  expect(pdf.match(/MediaBox \[.*?\]/g)).toEqual(Array(3).fill("MediaBox [0 0 720 540]"));
  expect(pdf.match(/\/Width 1920\s+\/Height 1440/g)).toHaveLength(3);

  const pngsBase64 = [Buffer.from(TINY_PNG).toString("base64")];
  const again = { filePath: home.path("deck.pdf"), widthPx: 4, heightPx: 3, pngsBase64 };
  await expect(
    editor.ask(({ slidesApi }, request: typeof again) => slidesApi.exportPdf(request), again),
  ).rejects.toThrow();
  expect(readFileSync(home.path("deck.pdf"), "latin1")).toBe(pdf);
});

test.skipIf(process.platform !== "linux")(
  "what was exported is opened from its notice, and no other file",
  async () => {
    const home = testHome();
    const opened = home.write("opened", "");
    chmodSync(home.write("bin/xdg-open", `#!/bin/sh\necho "$1" >> "${opened}"\n`), 0o755);
    const editor = await openDeck(home, shadedDeck(1), { PATH: `${home.path("bin")}:${process.env.PATH}` });
    mkdirSync(home.path("out"));
    await fileMenu(editor, "导出为 PDF…");
    await pickPath(editor.window, home.path("report.pdf"));
    await editor.button("打开").click();
    const openedPaths = () => readFileSync(opened, "utf8");
    await expect.poll(openedPaths).toBe(`${home.path("report.pdf")}\n`);
    await fileMenu(editor, "导出为图片…");
    await pickPath(editor.window, home.path("out"), "folder");
    await editor.button("打开所在文件夹").click();
    const expected = `${home.path("report.pdf")}\n${home.path("out")}\n`;
    await expect.poll(openedPaths).toBe(expected);
    const openOther = (path: string) =>
      editor.ask(({ slidesRuntime }, named: string) => slidesRuntime.openExported(named, "file"), path);
    await expect(openOther(editor.path)).rejects.toThrow();
    expect(openedPaths()).toBe(expected);
  },
);

test("a long export is stopped, and leaves no file", async () => {
  const home = testHome();
  const editor = await openNextDeck(shadedDeck(250));
  await fileMenu(editor, "导出为 PDF…");
  await pickPath(editor.window, home.path("deck.pdf"));
  await editor.button("取消").click();
  await status(editor, "已取消导出");
  expect(existsSync(home.path("deck.pdf"))).toBe(false);
});

test("the print dialog shows the sheets of its range and layout, with notes that were still being typed", async () => {
  const editor = await openNextDeck(shadedDeck(6));
  const { page } = editor;
  const sheets = page.getByLabel("打印预览").locator(".page");
  const chooseLayout = async (name: string) => {
    await page.getByRole("combobox", { name: "打印版式" }).click();
    await page.getByRole("option", { name }).click();
  };
  await page.getByLabel("演讲者备注").fill("先讲结论");
  await editor.press("ControlOrMeta+p");
  await expect.poll(() => sheets.count()).toBe(5);
  await chooseLayout("备注页");
  await sheets.first().getByText("先讲结论").waitFor();

  await page.getByLabel("幻灯片编号").fill("1-7");
  await page.getByRole("alert").getByText("1 到 6").waitFor();
  expect(await editor.button("打印").isDisabled()).toBe(true);
  await page.getByLabel("幻灯片编号").fill("1-3,5");
  await chooseLayout("讲义（每页 6 张）");
  await expect.poll(() => sheets.locator("img[src^='data:image/png']").count()).toBe(4);
  expect(await sheets.count()).toBe(1);
});

test("a file that is no picture despite its name is refused, and a page can't read the clipboard without a user's action", async () => {
  const home = testHome();
  const editor = await openNextDeck(shadedDeck(1));
  await expect(editor.ask(({ slidesApi }) => slidesApi.clipboardExternal())).rejects.toThrow();
  await expect(editor.ask(({ slidesRuntime }) => slidesRuntime.captureDisplay("made-up"))).rejects.toThrow();
  await editor.tab("插入");
  await editor.button("图片").click();
  await pickPath(editor.window, home.write("photo.png", "<script>alert(1)</script>"));
  await status(editor, "无法插入此文件");
  expect((await editor.save())("ppt/slides/slide1.xml")).not.toContain("<p:pic>");
});
