import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { unzipParts } from "../../pptx-runtime/testing/index.ts";
import { answerDialog, pickPath, type SlidesEditor, startLauncher } from "../driver/index.ts";
import { ShellPage } from "../surfaces/shell-page.ts";
import { deckSaying, homeWithoutAutosave, locksIn, setText, shown, textInFile } from "./behind-the-page.ts";

function slidesIn(path: string): number {
  return [...unzipParts(readFileSync(path)).keys()].filter((part) => /slides\/slide\d+\.xml$/.test(part)).length;
}

test("in the main window another deck takes an editor only when the old one has closed, and an untitled one gets a name", async () => {
  const home = homeWithoutAutosave();
  const launcher = await startLauncher(home);
  const { window } = launcher;
  const shell = new ShellPage(launcher);
  await shell.replacePage();
  const [first, second] = [
    home.write("first.pptx", deckSaying("First")),
    home.write("second.pptx", deckSaying("Second")),
  ];
  const { surface, editor } = await shell.open(first);

  await setText(editor, "Edited");
  const pickSecond = async (answer: string) => {
    const opening = editor.ask(({ slidesApi }) => slidesApi.openPptx(960));
    await pickPath(window, second);
    await window.getByText("关闭前是否保存？").waitFor();
    await answerDialog(window, answer);
    return opening;
  };
  expect(await pickSecond("取消")).toBeNull();
  await setText(editor, "Edited again");
  expect(await pickSecond("保存")).toMatchObject({ path: second });
  // The page attaches its slot again when the editor has reported that it shows the other deck.
  const switched = await shell.surface("second.pptx");
  expect(switched).toEqual({ surfaceId: surface.surfaceId, surfaceEpoch: 2 });
  await shell.show(switched);
  expect([textInFile(first), await shown(editor)]).toEqual(["Edited again", expect.stringContaining("Second")]);

  const startBlank = async (editor: SlidesEditor) => {
    await editor.ask(({ slidesApi }) => slidesApi.newBlank(960));
    const blank = await shell.surface("未命名演示文稿");
    await shell.show(blank);
    await editor.ask(({ slidesApi }) => slidesApi.addBlankSlide({ sourceIndex: 0, fitWidthPx: 960 }));
    return blank;
  };
  const blank = await startBlank(editor);
  const closeAndSave = async () => {
    await shell.ask({ kind: "begin-close", surface: blank, reason: "tab-close" });
    return shell.ask({ kind: "resolve-close", surface: blank, decision: "save" });
  };
  const [kept] = await Promise.all([closeAndSave(), answerDialog(window, "取消")]);
  expect(kept).toMatchObject({ kind: "cancelled" });
  const [closed] = await Promise.all([closeAndSave(), pickPath(window, home.path("named.pptx"))]);
  expect(closed).toMatchObject({ kind: "closed" });
  expect([slidesIn(home.path("named.pptx")), locksIn(home)]).toEqual([2, []]);

  await startBlank((await shell.open(second)).editor);
  launcher.program.requestQuit();
  await answerDialog(window, "全部保存");
  await pickPath(window, home.path("at-quit.pptx"));
  expect([await launcher.program.exited, slidesIn(home.path("at-quit.pptx")), locksIn(home)]).toEqual([0, 2, []]);
});
