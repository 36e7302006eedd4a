import { chmodSync, existsSync, readdirSync, readFileSync, renameSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { buildDeck, shapeXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PX } from "../../shared/index.ts";
import { answerDialog, hurriedClock, openDeck, pickPath, type SlidesEditor, shownInPassing } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { discPng } from "../slides/format-deck.ts";
import { checkpointed, deckSaying, setText, textInFile } from "./behind-the-page.ts";

async function open(deck = deckSaying("Original")) {
  const home = testHome();
  const { env, hurry } = hurriedClock(home);
  const editor = await openDeck(home, deck, env);
  return {
    home,
    editor,
    hurry,
    autosaved: (text: string, path = editor.path) => hurry(() => expect.poll(() => textInFile(path)).toBe(text)),
    /**
     * Edits the deck, and waits until autosave would have saved it. Checkpoints are made after the same pauses, so this
     * is certain after the second one.
     */
    async editPastTwoPauses() {
      for (const round of [1, 2]) {
        await addSlide(editor);
        await hurry(() => checkpointed(editor, round));
      }
    },
  };
}

async function addSlide(editor: SlidesEditor): Promise<void> {
  await editor.ask(({ slidesApi }) => slidesApi.addBlankSlide({ sourceIndex: 0, fitWidthPx: 960 }));
}

test("autosave takes text that is still being typed, and the typing goes on where it was", async () => {
  const box = [0, 0, 600 * EMU_PER_PX, 200 * EMU_PER_PX] as const;
  const { editor, autosaved } = await open(buildDeck({ slides: [shapeXml({ id: 2, box, text: "Original" })] }));
  await setText(editor, "A");
  await editor.click([200, 100]);
  await editor.press("F2");
  await editor.page.locator("[contenteditable=true]:focus").waitFor();
  await editor.press("End");
  await editor.type("B");
  await autosaved("AB");
  await editor.type("C");
  await editor.save();
  expect(textInFile(editor.path)).toBe("ABC");
});

test("an open file dialog doesn't block the editor, and the picture is still inserted", async () => {
  const { home, editor, autosaved } = await open();
  await editor.tab("插入");
  await editor.button("图片").click();
  await editor.window.getByRole("dialog").waitFor();
  await setText(editor, "Meanwhile");
  await autosaved("Meanwhile");
  await pickPath(editor.window, home.write("disc.png", discPng(300, 200)));
  await editor.page.getByRole("tab", { name: "图片格式", exact: true }).waitFor();
  expect(home.log).not.toContain("autosave failed");
  expect((await editor.save())("ppt/slides/slide1.xml")).toMatch(/Meanwhile.*<p:pic>/s);
});

test("autosave writes nothing while it is off, and catches up when it is on again", async () => {
  const { editor, autosaved, editPastTwoPauses } = await open();
  const toggle = async (autosave: boolean) => {
    await editor.button("文件").click();
    await editor.choose("自动保存");
    await expect
      .poll(() => editor.ask(({ slidesRuntime }) => slidesRuntime.getUiPreferences()))
      .toMatchObject({ autosave });
  };
  await toggle(false);
  await editPastTwoPauses();
  expect(editor.partsOnDisk()("ppt/slides/slide2.xml")).toBe("");
  await setText(editor, "Edited");
  await toggle(true);
  await autosaved("Edited");
});

test("an untitled deck is checkpointed, and its draft is never written", async () => {
  const { home, editor, editPastTwoPauses } = await open();
  await editor.ask(({ slidesApi }) => slidesApi.newBlank(960));
  const folder = join(home.userData, "pptx-untitled-drafts");
  const drafts = () => readdirSync(folder).map((name) => readFileSync(join(folder, name)));
  const blank = drafts();
  await editPastTwoPauses();
  expect([drafts(), await editor.ask(({ slidesApi }) => slidesApi.isDirty())]).toEqual([blank, true]);
});

test("autosave pauses when the file has gone, and says so once; a Save As ends the pause", async () => {
  const { home, editor, hurry, autosaved, editPastTwoPauses } = await open();
  const notice = editor.page.getByText("自动保存已暂停");
  renameSync(editor.path, home.path("moved.pptx"));
  await editPastTwoPauses();
  await hurry(() => notice.waitFor());
  expect([await notice.count(), existsSync(editor.path)]).toEqual([1, false]);
  expect(home.log.match(/autosave failed/g)).toHaveLength(1);

  const copy = home.path("copy.pptx");
  await editor.button("另存为").click();
  await pickPath(editor.window, copy);
  await expect.poll(() => editor.ask(({ slidesApi }) => slidesApi.isDirty())).toBe(false);
  await setText(editor, "Resumed");
  await autosaved("Resumed", copy);
});

test("autosave says once that a file can't be written, until its changes are saved elsewhere", async () => {
  const { home, editor, hurry, editPastTwoPauses } = await open();
  const notice = editor.page.getByText("自动保存没有成功");
  chmodSync(editor.path, 0o444);
  await editPastTwoPauses();
  await hurry(() => notice.waitFor());
  await editor.button("另存为").click();
  await pickPath(editor.window, home.path("copy.pptx"));
  await notice.waitFor({ state: "detached" });
});

test("autosave pauses when another program has written the file, until somebody decides to replace that", async () => {
  const { editor, hurry, autosaved } = await open();
  const theirs = deckSaying("Theirs, from another program");
  writeFileSync(editor.path, theirs);
  await setText(editor, "Mine");
  await hurry(() => editor.page.getByText("自动保存已暂停").waitFor());
  expect(readFileSync(editor.path).equals(theirs)).toBe(true);

  await editor.press("ControlOrMeta+s");
  await answerDialog(editor.window, "覆盖文件");
  await expect.poll(() => textInFile(editor.path)).toBe("Mine");
  await setText(editor, "Resumed");
  await autosaved("Resumed");
});

test("the version before autosave can be saved from the File menu, and a Save As restores it in the old file", async () => {
  const { home, editor, autosaved } = await open();
  const lastYears = readFileSync(editor.path);
  const { mtimeMs } = statSync(editor.path);
  await setText(editor, "This year's");
  await autosaved("This year's");
  await setText(editor, "More of it");
  await autosaved("More of it");
  await editor.button("文件").click();
  await editor.choose("另存自动保存前的版本…");
  const earlier = home.path("earlier.pptx");
  await pickPath(editor.window, earlier);
  await expect.poll(() => existsSync(earlier) && readFileSync(earlier).equals(lastYears)).toBe(true);

  const renamed = home.path("this-year.pptx");
  await editor.button("文件").click();
  await editor.choose("另存为…");
  await shownInPassing(editor.page, "[role$=dialog]", "已恢复成改动前的样子", () => pickPath(editor.window, renamed));
  expect([textInFile(renamed), readFileSync(editor.path).equals(lastYears)]).toEqual(["More of it", true]);
  expect(statSync(editor.path).mtimeMs).toBeCloseTo(mtimeMs, 0);
});

test("after a Save As, the old file has what was last saved by hand", async () => {
  const { home, editor, autosaved } = await open();
  await setText(editor, "By itself");
  await autosaved("By itself");
  await setText(editor, "On purpose");
  await editor.save();
  await editor.button("文件").click();
  await editor.choose("另存为…");
  const copy = home.path("copy.pptx");
  await pickPath(editor.window, copy);
  // The status bar has the path for as long as the file is open, but tells of the save only for a while.
  await editor.page.getByTitle(copy).first().waitFor();
  expect(textInFile(editor.path)).toBe("On purpose");
});
