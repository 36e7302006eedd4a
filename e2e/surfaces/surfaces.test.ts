import { readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { answerDialog, pickPath, resizeWindow, startLauncher, until } from "../driver/index.ts";
import {
  deckSaying,
  homeWithoutAutosave,
  locksIn,
  setText,
  shown,
  textInFile,
} from "../slides-host/behind-the-page.ts";
import { isShown, placeOf, ShellPage, SLOT } from "./shell-page.ts";

async function started(env?: NodeJS.ProcessEnv) {
  const home = homeWithoutAutosave();
  const launcher = await startLauncher(home, { env });
  const shell = new ShellPage(launcher);
  await shell.replacePage();
  const open = (name: string) => shell.open(home.write(name, deckSaying("Original")));
  return { home, launcher, shell, open };
}

test("a deck's editor follows the position and the theme of the page, and closing it asks about unsaved changes", async () => {
  const { home, launcher, shell, open } = await started();
  const { surface, editor } = await open("a.pptx");
  await expect.poll(() => placeOf(editor.page)).toEqual(SLOT);
  await launcher.page.evaluate(`document.documentElement.dataset.uiTheme = "dark"`);
  await editor.page.locator("html[data-ui-theme=dark]").waitFor();

  await shell.ask({ kind: "acquire-overlay", overlayToken: "menu", overlayKind: "menu" });
  await expect.poll(() => isShown(editor.page)).toBe(false);
  await shell.ask({ kind: "release-overlay", overlayToken: "menu" });
  await expect.poll(() => isShown(editor.page)).toBe(true);

  // A slide show needs the whole window. Afterwards, the editor is in its slot again.
  await editor.click([900, 500]);
  await editor.press("F5");
  await expect.poll(() => placeOf(editor.page)).toMatchObject({ x: 0, y: 0 });
  await until("the show's end", async () => {
    await editor.press("Escape");
    return (await placeOf(editor.page))?.x === SLOT.x;
  });

  await setText(editor, "Changed");
  const close = async () => {
    expect(await shell.ask({ kind: "begin-close", surface, reason: "tab-close" })).toMatchObject({
      kind: "decision-required",
    });
    return shell.question({ kind: "decision-required" });
  };
  const first = await close();
  await resizeWindow(launcher.window, 1300, 880);
  await expect.poll(() => placeOf(first.page)).toEqual({ x: 0, y: 0, width: 1300, height: 880 });
  expect([await isShown(editor.page), await first.choose("取消")]).toEqual([true, "cancel"]);
  await shell.ask({ kind: "resolve-close", surface, decision: "cancel" });
  await expect.poll(() => isShown(first.page)).toBe(false);

  await setText(editor, "Changed again");
  const second = await close();
  expect(await second.choose("保存")).toBe("save");
  await second.page.getByText("保存中…").waitFor();
  expect(await shell.ask({ kind: "resolve-close", surface, decision: "save" })).toMatchObject({ kind: "closed" });
  await second.hide();
  expect([textInFile(editor.path), locksIn(home)]).toEqual(["Changed again", []]);

  const picking = launcher.invoke({ channel: "pptx.open" });
  await pickPath(launcher.window, editor.path);
  expect(await picking).toMatchObject({ data: { status: "opened" } });
  const again = await shell.showNew(editor.path);
  await launcher.invoke({ channel: "fontScale.set", payload: { value: 1.15 } });
  await shell.show(again.surface, { x: 200, y: 100, width: 800, height: 600 });
  await expect.poll(() => placeOf(again.editor.page)).toEqual({ x: 230, y: 115, width: 920, height: 690 });
  await expect.poll(() => again.editor.page.evaluate("innerWidth")).toBe(800);
  await setText(again.editor, "Thrown away");
  await shell.ask({ kind: "begin-close", surface: again.surface, reason: "tab-close" });
  await shell.ask({ kind: "resolve-close", surface: again.surface, decision: "discard" });
  expect([textInFile(editor.path), await launcher.quit()]).toEqual(["Changed again", 0]);
});

test("an editor that has failed is rebuilt with its changes and its undo history, and the others aren't affected", async () => {
  const { home, launcher, shell, open } = await started();
  const kept = await open("kept.pptx");
  launcher.program.launchAgain([home.write("broken.pptx", "This is no archive")]);
  await launcher.window.getByRole("dialog").getByText("“broken.pptx”可能已损坏").first().waitFor();
  await answerDialog(launcher.window, "确定");

  const { surface, editor } = await open("crashing.pptx");
  await setText(editor, "First");
  await setText(editor, "Second");
  // The close is waiting for an answer when the page that has asked is replaced.
  await shell.ask({ kind: "begin-close", surface, reason: "tab-close" });
  const question = await shell.question({ kind: "decision-required" });
  await launcher.page.evaluate("setTimeout(() => location.assign('?again'))");
  await launcher.page.waitForURL(/again$/);
  await expect.poll(() => isShown(question.page)).toBe(false);
  await editor.ask(({ slidesRuntime }) => slidesRuntime.reportBootstrapFailure("SLIDES_BOOTSTRAP_FAILED"));
  await shell.ask({ kind: "cancel-close", surface });
  const crashed = await shell.surface("crashing.pptx", "failed-recoverable");
  await setText(kept.editor, "Meanwhile");
  expect(await shell.ask({ kind: "recover", surface: crashed, action: "rebuild-view" })).toMatchObject({
    kind: "rebuilt",
  });
  const rebuilt = await shell.showNew(editor.path);
  expect(await shown(rebuilt.editor)).toContain("Second");
  await rebuilt.editor.page.evaluate("setTimeout(() => location.reload())");
  const reloaded = await shell.showNew(editor.path);
  expect(reloaded.surface).toEqual({ surfaceId: crashed.surfaceId, surfaceEpoch: 3 });
  await reloaded.editor.ask(({ slidesApi }) => slidesApi.undo());
  expect([await shown(reloaded.editor), await shown(kept.editor)]).toEqual([
    expect.stringContaining("First"),
    expect.stringContaining("Meanwhile"),
  ]);
});

test("at the limit of open decks, one that isn't protected is saved and closed, and quitting asks about the others", async () => {
  const { home, launcher, shell, open } = await started({ QUORVEL_PPTX_MAX_RESIDENT_SURFACES: "2" });
  const kept = await open("kept.pptx");
  await setText(kept.editor, "Meanwhile");
  await shell.ask({ kind: "reserve-send", surface: kept.surface, ownerKey: "send", active: true });
  const { editor } = await open("idle.pptx");
  await setText(editor, "First");
  const theirs = deckSaying("Theirs, from another program");
  writeFileSync(editor.path, theirs);
  launcher.program.launchAgain([home.write("third.pptx", deckSaying("Original"))]);
  await answerDialog(launcher.window, "确定");
  expect(readFileSync(editor.path).equals(theirs)).toBe(true);
  const saving = editor.ask(({ slidesApi }) => slidesApi.save());
  await answerDialog(launcher.window, "覆盖文件");
  await saving;
  await setText(editor, "Second");

  const third = await open("third.pptx");
  await shell.surface("idle.pptx", "disposed");
  expect([textInFile(editor.path), textInFile(kept.editor.path)]).toEqual(["Second", "Original"]);

  launcher.program.requestQuit();
  await answerDialog(launcher.window, "取消");
  await until("the quit's end", async () => !(await shell.ask({ kind: "snapshot" })).suspended);
  await shell.show(third.surface);
  await expect.poll(() => isShown(third.editor.page)).toBe(true);
  await setText(third.editor, "Last");
  launcher.program.requestQuit();
  await answerDialog(launcher.window, "全部保存");
  expect(await launcher.program.exited).toBe(0);
  expect([kept, third].map(({ editor }) => textInFile(editor.path))).toEqual(["Meanwhile", "Last"]);
});
