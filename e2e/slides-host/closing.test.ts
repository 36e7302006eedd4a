import { chmodSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { buildDeck, shapeXml, solidFillXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";
import { answerDialog, nextEditor, pickPath, pressClose, type SlidesEditor, until } from "../driver/index.ts";
import {
  deckSaying,
  homeWithoutAutosave,
  LOCKS_OF_A_DECK,
  locksIn,
  openedDeck,
  setText,
  shown,
  start,
  textInFile,
} from "./behind-the-page.ts";
import { largeDeck } from "./large-deck.ts";

/**
 * A deck that is edited with mouse and keyboard. Its shape lies between (100, 100) and (500, 300) of a slide that is
 * 960 points wide.
 */
function deckForHands(): Uint8Array {
  const box = [100 * EMU_PER_PT, 100 * EMU_PER_PT, 400 * EMU_PER_PT, 200 * EMU_PER_PT] as const;
  return buildDeck({ slides: [shapeXml({ id: 2, box, properties: solidFillXml("DDEEFF"), text: "Original" })] });
}

/** Replaces the shape's text, and doesn't leave the text afterwards. */
async function typeInstead(editor: SlidesEditor, text: string): Promise<void> {
  await editor.click([250, 250], { clickCount: 2 });
  await editor.page.locator("[contenteditable=true]:focus").waitFor();
  await editor.press("ControlOrMeta+a");
  await editor.type(text);
}

test("a shape is dragged and typed into, saved by the key, and closed: the file has both, and no process or lock is left", async () => {
  const { home, path, program, editor } = await openedDeck(deckForHands());
  expect(locksIn(home)).toHaveLength(LOCKS_OF_A_DECK);
  await editor.drag([200, 200], [300, 260]);
  await typeInstead(editor, "Edited");
  await editor.press("ControlOrMeta+s");
  await expect.poll(() => textInFile(path)).toBe("Edited");
  const [, left] = /<a:off x="(\d+)"/.exec(editor.partsOnDisk()("ppt/slides/slide1.xml")) ?? [];
  expect(Number(left) / EMU_PER_PT).toBeCloseTo(200, -1);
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
  "at a $way, 取消 lets the typing go on; $answer leaves $inFile, of text still being typed",
  async ({ way, answer, inFile }) => {
    const { home, path, program, editor } = await openedDeck(deckForHands());
    const leave = async () => (way === "quit" ? program.requestQuit() : pressClose(editor.window));
    await typeInstead(editor, "Typ");
    await leave();
    await answerDialog(editor.window, "取消");
    expect(textInFile(path)).toBe("Original");

    await expect.poll(() => editor.page.evaluate("document.hasFocus()")).toBe(true);
    await editor.type("ing");
    await leave();
    await editor.window.getByRole("dialog").waitFor();
    // A second request while a question is open neither ends the program nor asks again.
    await leave();
    await answerDialog(editor.window, answer);
    expect(await program.exited).toBe(0);
    expect([textInFile(path), locksIn(home)]).toEqual([inFile, []]);
    expect(await shown(await nextEditor(await start(home, path), path))).toContain(inFile);
  },
);

test.each([
  { way: "close", moment: "whose window has just appeared" },
  { way: "close", moment: "that is still opening" },
  { way: "quit", moment: "whose window has just appeared" },
  { way: "quit", moment: "that is still opening" },
])("a $way with a large deck $moment ends the program without a question", async ({ way, moment }) => {
  const home = homeWithoutAutosave();
  const program = await start(home, home.write("deck.pptx", largeDeck(3000, { background: false })));
  const window = await until("a window", () => program.windows.find((one) => one.url().includes("//shell.")));
  if (moment === "that is still opening") await expect.poll(() => locksIn(home)).not.toEqual([]);
  await (way === "quit" ? program.requestQuit() : pressClose(window));
  expect(await program.exited).toBe(0);
  expect(locksIn(home)).toEqual([]);
});

test("a save asks before it replaces what a colleague has written meanwhile, and can go to a copy", async () => {
  const { home, path, program, editor } = await openedDeck();
  const theirs = deckSaying("Theirs");
  writeFileSync(path, theirs);
  await editor.press("ControlOrMeta+s");
  await answerDialog(editor.window, "取消");
  await editor.page.getByTestId("status").getByText("已取消", { exact: true }).waitFor();
  await setText(editor, "Mine");
  await pressClose(editor.window);
  await answerDialog(editor.window, "保存");
  await answerDialog(editor.window, "另存为副本…");
  await expect.poll(() => editor.window.getByLabel("文件名").inputValue()).toBe("deck (1).pptx");
  await pickPath(editor.window, home.path("copy.pptx")).catch(() => {});
  expect(await program.exited).toBe(0);
  expect([readFileSync(path).equals(theirs), textInFile(home.path("copy.pptx"))]).toEqual([true, "Mine"]);
});

test("changes to a write-protected deck are saved in another file", async () => {
  const { home, path, program, editor } = await openedDeck();
  chmodSync(path, 0o444);
  await setText(editor, "Mine");
  await pressClose(editor.window);
  await answerDialog(editor.window, "保存");
  await editor.window.getByText("“deck.pptx”不能写入原文件，请另存为").waitFor();
  await pickPath(editor.window, home.path("copy.pptx")).catch(() => {});
  expect(await program.exited).toBe(0);
  expect([textInFile(path), textInFile(home.path("copy.pptx"))]).toEqual(["Original", "Mine"]);
});

test("saving a deck whose folder was renamed asks for another place", async () => {
  const home = homeWithoutAutosave();
  const path = home.write("2026/deck.pptx", deckSaying("Original"));
  const editor = await nextEditor(await start(home, path), path);
  await setText(editor, "Mine");
  renameSync(home.path("2026"), home.path("2027"));
  await editor.press("ControlOrMeta+s");
  await editor.window.getByText("找不到“deck.pptx”原来的文件夹，请另存为").waitFor();
  await pickPath(editor.window, home.path("copy.pptx"));
  await expect.poll(() => textInFile(home.path("copy.pptx"))).toBe("Mine");
});

test.each([
  ["close", "保存"],
  ["quit", "全部保存"],
])(
  "at a %s, people are asked about a deck whose file no longer exists, and can save it to its original place",
  async (way, answer) => {
    const { path, program, editor } = await openedDeck();
    const leave = async () => (way === "quit" ? program.requestQuit() : pressClose(editor.window));
    rmSync(path);
    await leave();
    await answerDialog(editor.window, answer);
    await answerDialog(editor.window, "取消");
    await setText(editor, "Writable");
    await leave();
    await answerDialog(editor.window, answer);
    await answerDialog(editor.window, "保存到原位置");
    expect([await program.exited, textInFile(path)]).toEqual([0, "Writable"]);
  },
);

test.each([
  ["close", "保存"],
  ["quit", "全部保存"],
])("an untitled deck is saved at a %s under the name that the person gives", async (way, answer) => {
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
