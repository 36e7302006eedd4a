import { mkdirSync, readdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { records, writeGeneration } from "../../pptx-runtime/persistence/testing/journal-records.ts";
import {
  answerDialog,
  editorInPanel,
  hurriedClock,
  nextEditor,
  openDeck,
  pickPath,
  pressClose,
  startLauncher,
} from "../driver/index.ts";
import {
  checkpointed,
  checkpointedText,
  deckSaying,
  homeWithoutAutosave,
  locksIn,
  openedDeck,
  setText,
  shown,
  start,
  textInFile,
} from "./behind-the-page.ts";
import { storeIn } from "./recovery-store.ts";

const PROTECTION_OFF = "崩溃保护已关闭。";

test("unsaved typing is offered for recovery at each start after a crash, until it is saved as a copy", async () => {
  const home = homeWithoutAutosave();
  const { env, hurry } = hurriedClock(home);
  const editor = await openDeck(home, deckSaying("Original"), env);
  const { path } = editor;
  await editor.click([900, 500]);
  await editor.press("ControlOrMeta+a");
  await editor.type("Unsaved");
  await hurry(() => checkpointedText(editor, "Unsaved"));
  await editor.program.kill();

  const second = await start(home, path);
  await answerDialog((await nextEditor(second, path)).window, "稍后");
  second.requestQuit();
  await second.exited;

  const { window } = await nextEditor(await start(home, path), path);
  await window.getByRole("dialog").getByText("“deck.pptx”").waitFor();
  await answerDialog(window, "另存为副本…");
  await expect.poll(() => window.getByLabel("文件名").inputValue()).toBe("Recovered-deck.pptx");
  await pickPath(window, home.path("copy.pptx"));
  await expect.poll(() => readdirSync(storeIn(home))).toHaveLength(1);
  expect([textInFile(path), textInFile(home.path("copy.pptx"))]).toEqual(["Original", "Unsaved"]);
});

test("recovered work is opened in its deck, protected there at once, and saved only on request", async () => {
  const home = homeWithoutAutosave();
  const first = await openDeck(home, deckSaying("Original"));
  const { path } = first;
  await setText(first, "Unsaved");
  await checkpointed(first, 1);
  await first.program.kill();

  // The command line names another deck, so this one is only opened because of its unsaved work.
  const second = await start(home, home.write("other.pptx", deckSaying("Other")));
  await answerDialog((await nextEditor(second, home.path("other.pptx"))).window, "恢复");
  const editor = await nextEditor(second, path);
  await expect.poll(() => shown(editor)).toContain("Unsaved");
  await checkpointed(editor, 1);
  expect(textInFile(path)).toBe("Original");
  await editor.save();
  expect(textInFile(path)).toBe("Unsaved");
});

test("unsaved work comes back beside the conversation too, where a save asks before it replaces another program's file", async () => {
  const home = homeWithoutAutosave();
  const path = home.write("deck.pptx", deckSaying("Original"));
  const first = await startLauncher(home, { args: [path] });
  const typed = await editorInPanel(first, "deck.pptx");
  await setText(typed, "Unsaved");
  await checkpointed(typed, 1);
  await first.program.kill();

  const second = await startLauncher(home);
  await answerDialog(second.window, "恢复");
  const editor = await editorInPanel(second, "deck.pptx");
  await expect.poll(() => shown(editor)).toContain("Unsaved");
  const mark = second.page.getByText("deck.pptx（已恢复）").first();
  await mark.waitFor();
  writeFileSync(path, deckSaying("Theirs, from another program"));
  await editor.press("ControlOrMeta+s");
  await answerDialog(second.window, "覆盖文件");
  await expect.poll(() => textInFile(path)).toBe("Unsaved");
  await mark.waitFor({ state: "detached" });
});

test("recovered work isn't marked any more once autosave has written it", async () => {
  const home = homeWithoutAutosave();
  const first = await openDeck(home, deckSaying("Original"));
  await setText(first, "Unsaved");
  await checkpointed(first, 1);
  await first.program.kill();

  const { env, hurry } = hurriedClock(home);
  const second = await startLauncher(home, { env });
  await answerDialog(second.window, "恢复");
  const editor = await editorInPanel(second, "deck.pptx");
  const mark = second.page.getByText("deck.pptx（已恢复）").first();
  await mark.waitFor();
  await editor.button("文件").click();
  await editor.choose("自动保存");
  await hurry(() => expect.poll(() => textInFile(first.path)).toBe("Unsaved"));
  await mark.waitFor({ state: "detached" });
});

test("recovered work on a deck in an agent's input folder is saved under another name", async () => {
  const home = homeWithoutAutosave();
  const path = home.write("input/deck.pptx", deckSaying("Original"));
  const first = await nextEditor(await start(home, path), path);
  await setText(first, "Unsaved");
  await checkpointed(first, 1);
  await first.program.kill();

  const second = await start(home, path);
  const editor = await nextEditor(second, path);
  const { window } = editor;
  await answerDialog(window, "恢复");
  await expect.poll(() => shown(editor)).toContain("Unsaved");
  await pressClose(window);
  await answerDialog(window, "保存");
  await expect.poll(() => window.getByLabel("文件名").inputValue()).toBe("deck.pptx");
  await pickPath(window, home.path("mine.pptx"));
  expect([await second.exited, textInFile(path), textInFile(home.path("mine.pptx"))]).toEqual([
    0,
    "Original",
    "Unsaved",
  ]);
});

test.each(["close", "quit"])("while a %s asks about unsaved work, the recovery store has all of it", async (way) => {
  const { program, editor } = await openedDeck();
  await setText(editor, "Just typed");
  if (way === "quit") program.requestQuit();
  else await pressClose(editor.window);
  await editor.window.getByRole("dialog").waitFor();
  await checkpointed(editor, 1);
});

test("a start removes recovery data that is clean or discarded, and keeps what it cannot read; a clean close leaves none", async () => {
  const home = homeWithoutAutosave();
  await writeGeneration(storeIn(home), "saved", [records.intent(1), records.saved(1)]);
  await writeGeneration(storeIn(home), "unsaved", [records.checkpoint(2)]);
  mkdirSync(`${storeIn(home)}/unreadable`);
  const path = home.write("deck.pptx", deckSaying("Original"));
  const editor = await nextEditor(await start(home, path), path);
  await answerDialog(editor.window, "放弃");
  await answerDialog(editor.window, "保留");
  await setText(editor, "Edited");
  await editor.save();
  await pressClose(editor.window);
  expect([await editor.program.exited, readdirSync(storeIn(home))]).toEqual([0, ["unreadable"]]);
  expect(home.log).toContain("recovery data unreadable is kept");
});

test("without a recovery store, a deck opens, is saved and closes, and the person is told once", async () => {
  const home = homeWithoutAutosave();
  writeFileSync(storeIn(home), "in the way");
  const path = home.write("deck.pptx", deckSaying("Original"));
  const editor = await nextEditor(await start(home, path), path);
  await editor.window.getByText(PROTECTION_OFF).waitFor();
  await answerDialog(editor.window, "确定");
  await setText(editor, "Saved");
  await editor.save();
  await setText(editor, "Discarded");
  await pressClose(editor.window);
  // A second notice would cover this question.
  await answerDialog(editor.window, "不保存");
  expect([await editor.program.exited, textInFile(path), locksIn(home)]).toEqual([0, "Saved", []]);
});

test("decks can be saved and closed while the recovery store is missing, and after it is back", async () => {
  const { home, path, program, editor } = await openedDeck();
  await setText(editor, "First");
  renameSync(storeIn(home), home.path("away"));
  // The program can't create the store anew.
  writeFileSync(storeIn(home), "");
  await editor.save();
  await editor.window.getByText(PROTECTION_OFF).waitFor();
  await answerDialog(editor.window, "确定");
  expect(textInFile(path)).toBe("First");

  rmSync(storeIn(home));
  renameSync(home.path("away"), storeIn(home));
  await setText(editor, "Second");
  await pressClose(editor.window);
  await answerDialog(editor.window, "保存");
  expect([await program.exited, textInFile(path), readdirSync(storeIn(home))]).toEqual([0, "Second", []]);
});
