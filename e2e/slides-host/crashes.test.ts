import { readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import {
  readRecoveryDowngradeCheckpoint,
  scanRecoveryDowngradeCandidates,
} from "../../pptx-runtime/persistence/index.ts";
import { answerDialog, nextEditor, pickPath, pressClose, type SlidesEditor, until } from "../driver/index.ts";
import { deckSaying, holdText, locksIn, openedDeck, setText, shown, textInFile } from "./behind-the-page.ts";
import { storeIn } from "./recovery-store.ts";

const MISHAPS = {
  async killed(editor: SlidesEditor) {
    // Playwright can't use a window any more after one of its frames has crashed, so the dialog is answered without it.
    const [shell, page] = await Promise.all(
      [editor.window, editor.page].map((one) => editor.window.context().newCDPSession(one)),
    );
    page!.send("Page.crash").catch(() => {});
    const expression = `[...document.querySelectorAll("dialog[open] button")].some((button) =>
      button.textContent === "重新打开" && setTimeout(() => button.click()))`;
    await until(
      "the recovery dialog",
      async () => (await shell!.send("Runtime.evaluate", { expression })).result.value,
    );
  },
  async reloaded(editor: SlidesEditor) {
    await editor.page.evaluate("setTimeout(() => location.reload())");
  },
};

test.each(Object.entries(MISHAPS))("a page that is %s comes back with its undo history", async (_, befall) => {
  const { path, program, editor } = await openedDeck();
  await setText(editor, "First");
  await setText(editor, "Second");
  await befall(editor);
  await expect.poll(() => editor.window.isClosed()).toBe(true);
  const revived = await nextEditor(program, path);
  expect(await shown(revived)).toContain("Second");
  await revived.ask(({ slidesApi }) => slidesApi.undo());
  await pressClose(revived.window);
  await answerDialog(revived.window, "保存");
  expect([await program.exited, textInFile(path)]).toEqual([0, "First"]);
});

test("a page that is busy when its window is closed still saves what was typed last", async () => {
  const { path, program, editor } = await openedDeck();
  await holdText(editor, "Typed last");
  await editor.page.evaluate(`setTimeout(() => { for (const end = Date.now() + 6000; Date.now() < end; ); })`);
  await pressClose(editor.window);
  await answerDialog(editor.window, "保存");
  expect([await program.exited, textInFile(path)]).toEqual([0, "Typed last"]);
});

test("a hung window can be closed, and its changes saved as a copy", async () => {
  const { home, path, program, editor } = await openedDeck();
  await setText(editor, "Unsaved");
  await editor.page.evaluate("setTimeout(() => { for (;;); })");
  await pressClose(editor.window);
  await editor.window.getByRole("dialog").waitFor();
  await expect
    .poll(() => scanRecoveryDowngradeCandidates(storeIn(home)))
    .toMatchObject([{ revision: 1, savedRevision: 0 }]);
  await answerDialog(editor.window, "保存恢复副本");
  await pickPath(editor.window, home.path("copy.pptx")).catch(() => {});
  expect(await program.exited).toBe(0);
  expect([textInFile(path), textInFile(home.path("copy.pptx")), locksIn(home)]).toEqual(["Original", "Unsaved", []]);
});

test("an untitled deck whose page hangs can still be saved at its close", async () => {
  const { home, program, editor } = await openedDeck();
  await editor.ask(async ({ slidesApi }) => {
    await slidesApi.newBlank(960);
    await slidesApi.addBlankSlide({ sourceIndex: 0, fitWidthPx: 960 });
  });
  await editor.page.evaluate("setTimeout(() => { for (;;); })");
  await pressClose(editor.window);
  await answerDialog(editor.window, "关闭");
  await answerDialog(editor.window, "保存");
  await pickPath(editor.window, home.path("named.pptx")).catch(() => {});
  expect(await program.exited).toBe(0);
  expect(readFileSync(home.path("named.pptx")).includes("slides/slide2.xml")).toBe(true);
  expect(locksIn(home)).toEqual([]);
});

test("a deck whose page hangs can be saved over what another program has made of its file", async () => {
  const { home, path, program, editor } = await openedDeck();
  await setText(editor, "Unsaved");
  writeFileSync(path, deckSaying("Elsewhere"));
  await editor.page.evaluate("setTimeout(() => { for (;;); })");
  await pressClose(editor.window);
  await answerDialog(editor.window, "关闭");
  await answerDialog(editor.window, "保存");
  await answerDialog(editor.window, "覆盖文件").catch(() => {});
  expect([await program.exited, textInFile(path), locksIn(home)]).toEqual([0, "Unsaved", []]);
});

test("when the browser dies the program ends without a question, and the unsaved work is in the recovery store", async () => {
  const { home, path, program, editor } = await openedDeck();
  await setText(editor, "Unsaved");
  const session = await program.browser.newBrowserCDPSession();
  const { processInfo } = await session.send("SystemInfo.getProcessInfo");
  process.kill(processInfo.find(({ type }) => type === "browser")!.id, "SIGKILL");
  expect([await program.exited, textInFile(path), locksIn(home)]).toEqual([1, "Original", []]);
  const store = storeIn(home);
  const [candidate] = await scanRecoveryDowngradeCandidates(store);
  expect(textInFile(home.write("copy.pptx", await readRecoveryDowngradeCheckpoint(store, candidate!)))).toBe("Unsaved");
});
