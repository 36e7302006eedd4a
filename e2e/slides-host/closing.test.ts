import { readFileSync, rmSync } from "node:fs";
import { expect, test } from "vitest";
import { answerDialog, nextEditor, pickPath, pressClose } from "../driver/index.ts";
import {
  holdText,
  LOCKS_OF_A_DECK,
  locksIn,
  openedDeck,
  setText,
  shown,
  start,
  textInFile,
} from "./behind-the-page.ts";

test("a deck opens, is edited and saved by the key; its window closes, and process and locks are gone", async () => {
  const { home, path, program, editor } = await openedDeck();
  expect(locksIn(home)).toHaveLength(LOCKS_OF_A_DECK);
  await setText(editor, "Edited");
  await editor.press("Control+s");
  await expect.poll(() => textInFile(path)).toBe("Edited");
  await expect.poll(() => editor.ask(({ slidesApi }) => slidesApi.isDirty())).toBe(false);
  await pressClose(editor.window);
  expect(await program.exited).toBe(0);
  expect(locksIn(home)).toEqual([]);
  expect(program.problems).toEqual([]);
  expect(home.log).not.toMatch(/\| (ERROR|WARN) \|/);
});

test.each([
  { way: "close", answer: "保存", inFile: "Typing" },
  { way: "close", answer: "不保存", inFile: "Original" },
  { way: "quit", answer: "全部保存", inFile: "Typing" },
  { way: "quit", answer: "全部放弃", inFile: "Original" },
])(
  "at a $way, 取消 keeps the editor; $answer leaves $inFile, of text still being typed",
  async ({ way, answer, inFile }) => {
    const { home, path, program, editor } = await openedDeck();
    const leave = async () => (way === "quit" ? program.requestQuit() : pressClose(editor.window));
    await holdText(editor, "Typ");
    await leave();
    await answerDialog(editor.window, "取消");
    await expect.poll(() => setText(editor, "Writable").then(() => shown(editor), String)).toContain("Writable");
    expect(textInFile(path)).toBe("Original");

    await holdText(editor, "Typing");
    await leave();
    await editor.window.getByRole("dialog").waitFor();
    // A second request while the first is asking neither ends the program nor asks again.
    await leave();
    await answerDialog(editor.window, answer);
    expect(await program.exited).toBe(0);
    expect([textInFile(path), locksIn(home)]).toEqual([inFile, []]);
    expect(await shown(await nextEditor(await start(home, path), path))).toContain(inFile);
  },
);

test("a save that fails at a quit says so, and leaves the editor writable", async () => {
  const { path, program, editor } = await openedDeck();
  await setText(editor, "Mine");
  rmSync(path);
  program.requestQuit();
  await answerDialog(editor.window, "全部保存");
  await editor.window.getByRole("heading", { name: "无法安全退出" }).waitFor();
  await answerDialog(editor.window, "确定");
  expect(await shown(editor)).toContain("Mine");
  await setText(editor, "Writable");
});

test.each([
  ["close", "保存"],
  ["quit", "全部保存"],
])("an untitled deck is saved at a %s under the name that the user gives", async (way, answer) => {
  const { home, path, program, editor } = await openedDeck();
  const original = readFileSync(path);
  await editor.ask(async ({ slidesApi }) => {
    await slidesApi.newBlank(960);
    await slidesApi.addBlankSlide({ sourceIndex: 0, fitWidthPx: 960 });
  });
  if (way === "quit") program.requestQuit();
  else await pressClose(editor.window);
  await answerDialog(editor.window, answer);
  await pickPath(editor.window, home.path("named.pptx")).catch(() => {});
  expect(await program.exited).toBe(0);
  expect(readFileSync(home.path("named.pptx")).includes("slides/slide2.xml")).toBe(true);
  expect(readFileSync(path)).toEqual(original);
  expect(locksIn(home)).toEqual([]);
});
