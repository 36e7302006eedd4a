import { once } from "node:events";
import { readdirSync, readFileSync, symlinkSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, test } from "vitest";
import { TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import { answerDialog, nextEditor, nextSlidesPage, pickPath, pressClose, until } from "../driver/index.ts";
import {
  deckSaying,
  holdText,
  homeWithoutAutosave,
  LOCKS_OF_A_DECK,
  locksIn,
  openedDeck,
  setText,
  shown,
  start,
  textInFile,
} from "./behind-the-page.ts";

test("a second launch opens a second window, and the program ends with the last", async () => {
  const { home, program, editor } = await openedDeck();
  home.write("elsewhere/second.pptx", deckSaying("Second"));
  expect(await once(program.launchAgain(["second.pptx"], home.path("elsewhere")), "exit")).toEqual([0, null]);
  const second = await nextEditor(program, home.path("elsewhere/second.pptx"));
  expect(await shown(second)).toContain("Second");
  await pressClose(editor.window);
  await expect.poll(() => locksIn(home)).toHaveLength(LOCKS_OF_A_DECK);
  await setText(second, "Alive");
  await pressClose(second.window);
  await answerDialog(second.window, "不保存");
  expect(await program.exited).toBe(0);
});

test("a deck that is open already gets no second editor, even through a link, and can't be replaced by a Save As", async () => {
  const { home, path, program, editor } = await openedDeck();
  symlinkSync(home.folder, home.path("link"), "junction");
  const link = join(home.path("link"), basename(path));
  await setText(editor, "Unsaved");
  home.write("second.pptx", deckSaying("Second"));
  await once(program.launchAgain([link, "second.pptx"], home.folder), "exit");
  const second = await nextEditor(program, home.path("second.pptx"));
  expect(program.windows).toHaveLength(2);

  const opening = second.ask(({ slidesApi }) => slidesApi.openPptx(960));
  await pickPath(second.window, link);
  expect(await opening).toBeNull();
  await second.ask(({ slidesApi }) => slidesApi.getRecentFiles());
  expect(await second.ask(({ slidesApi }, path: string) => slidesApi.openPptxPath(path, 960), path)).toBeNull();
  expect([await shown(second), await shown(editor)]).toEqual([
    expect.stringContaining("Second"),
    expect.stringContaining("Unsaved"),
  ]);

  const notADeck = second.ask(({ slidesApi }) => slidesApi.openPptx(960));
  await pickPath(second.window, home.write("成绩.xlsx", "分"));
  await second.window.getByText("“成绩.xlsx”不是 .pptx 演示文稿").waitFor();
  await answerDialog(second.window, "确定");
  expect(await notADeck).toBeNull();

  const refused = expect(second.ask(({ slidesApi }) => slidesApi.saveAs("copy.pptx"))).rejects.toThrow("owns this");
  await pickPath(second.window, link);
  await answerDialog(second.window, "替换");
  await refused;
  expect([textInFile(path), program.windows.length]).toEqual(["Original", 2]);
});

test("a start without a deck asks for one, and the program ends if that is cancelled", async () => {
  const home = homeWithoutAutosave();
  const path = home.write("deck.pptx", deckSaying("Picked"));
  const picker = async () => {
    const program = await start(home);
    const window = await until("the picker", async () => {
      for (const one of program.windows) if (await one.getByRole("dialog").count()) return one;
      return undefined;
    });
    return { program, window };
  };
  const cancelled = await picker();
  await answerDialog(cancelled.window, "取消");
  expect(await cancelled.program.exited).toBe(0);
  const { program, window } = await picker();
  await pickPath(window, path).catch(() => {});
  expect(await shown(await nextEditor(program, path))).toContain("Picked");
});

test("a broken file gets the error screen, and opens at a retry once it is whole", async () => {
  const home = homeWithoutAutosave();
  const program = await start(home, home.write("broken.pptx", "This is no archive"));
  const { window, page } = await nextSlidesPage(program);
  await page.getByRole("alert").getByText("文件可能已损坏").waitFor();
  expect(home.log).toContain("DOCUMENT_OPEN_FAILED");
  expect(locksIn(home)).toEqual([]);
  const path = home.write("broken.pptx", deckSaying("Whole"));
  await page.getByRole("button", { name: /^(重试|Retry)$/ }).dispatchEvent("click");
  const editor = await nextEditor(program, path);
  expect(await shown(editor)).toContain("Whole");
  await expect.poll(() => window.isClosed()).toBe(true);
});

test("from the error screen of a broken file, another deck or a new one can be opened in its place", async () => {
  const home = homeWithoutAutosave();
  const other = home.write("other.pptx", deckSaying("Other"));
  const program = await start(home, home.write("broken.pptx", "This is no archive"));
  const broken = await nextSlidesPage(program);
  await broken.page.getByRole("button", { name: "打开其他文件…" }).dispatchEvent("click");
  await answerDialog(broken.window, "取消");
  await broken.page.getByRole("button", { name: "打开其他文件…" }).dispatchEvent("click");
  await pickPath(broken.window, other);
  expect(await shown(await nextEditor(program, other))).toContain("Other");
  await expect.poll(() => broken.window.isClosed()).toBe(true);

  program.launchAgain([home.path("broken.pptx")]);
  const again = await nextSlidesPage(program);
  await again.page.getByRole("button", { name: "新建空白演示文稿" }).dispatchEvent("click");
  const { page } = await nextSlidesPage(program);
  await page.getByLabel("演讲者备注").waitFor();
  await expect.poll(() => again.window.isClosed()).toBe(true);
});

test("another deck opens in a window only after the old one was closed, and a page can open only recent files by path", async () => {
  const { home, path, editor } = await openedDeck();
  const other = home.write("other.pptx", deckSaying("Other"));
  const openPath = (path: string) =>
    editor.ask(({ slidesApi }, path: string) => slidesApi.openPptxPath(path, 960), path);
  await expect(openPath(other)).rejects.toThrow();
  await setText(editor, "Edited");
  const pickOther = async (answer: string) => {
    const opening = editor.ask(({ slidesApi }) => slidesApi.openPptx(960));
    await pickPath(editor.window, other);
    await editor.window.getByText("关闭前是否保存？").waitFor();
    await answerDialog(editor.window, answer);
    return opening;
  };
  expect(await pickOther("取消")).toBeNull();
  expect([await shown(editor), locksIn(home).length]).toEqual([expect.stringContaining("Edited"), LOCKS_OF_A_DECK]);
  expect(await pickOther("保存")).toMatchObject({ path: other });
  expect([await shown(editor), textInFile(path)]).toEqual([expect.stringContaining("Other"), "Edited"]);
  expect(await editor.ask(({ slidesApi }) => slidesApi.getRecentFiles())).toEqual([other, path]);
  expect(await openPath(path)).toMatchObject({ path });
  expect(locksIn(home)).toHaveLength(LOCKS_OF_A_DECK);
});

test("Save As moves the editor to the new file, and may also name the file that it has", async () => {
  const { home, path, editor } = await openedDeck();
  const copy = home.path("copy.pptx");
  const saveAsCopy = async (text: string, replace?: string) => {
    await holdText(editor, text);
    const saving = editor.ask(({ slidesApi }) => slidesApi.saveAs("copy.pptx"));
    await answerDialog(editor.window, "保存");
    if (replace) await answerDialog(editor.window, replace);
    expect(await saving).toMatchObject({ ok: true, path: copy, dirty: false });
    expect([textInFile(path), textInFile(copy), locksIn(home).length]).toEqual(["Original", text, LOCKS_OF_A_DECK]);
  };
  await saveAsCopy("First");
  await saveAsCopy("Second", "替换");
});

test("pictures are exported only to a folder just picked, under a safe name, and replace others only on request", async () => {
  const { home, editor } = await openedDeck();
  home.write("out/a-b-01.png", "older");
  const request = { dir: home.path("out"), baseName: "a/b", pngsBase64: [Buffer.from(TINY_PNG).toString("base64")] };
  const exportImages = () =>
    editor.ask(({ slidesApi }, asked: typeof request) => slidesApi.exportImages(asked), request);
  const pickAndExport = async (answer: string) => {
    const picking = editor.ask(({ slidesApi }) => slidesApi.pickExportDir());
    await pickPath(editor.window, request.dir, "folder");
    await picking;
    return (await Promise.all([exportImages(), answerDialog(editor.window, answer)]))[0];
  };
  expect(await pickAndExport("取消")).toEqual({ ok: false });
  await expect(exportImages()).rejects.toThrow();
  expect(readFileSync(home.path("out/a-b-01.png"), "utf8")).toBe("older");
  expect(await pickAndExport("覆盖")).toEqual({ ok: true, paths: [home.path("out/a-b-01.png")] });
  expect(readFileSync(home.path("out/a-b-01.png"))).toEqual(Buffer.from(TINY_PNG));
  expect(readdirSync(request.dir)).toHaveLength(1);
});
