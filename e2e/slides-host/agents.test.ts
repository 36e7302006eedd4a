import { readFileSync } from "node:fs";
import { setTimeout } from "node:timers/promises";
import { decode } from "fast-png";
import { expect, onTestFinished, test } from "vitest";
import { readImageHeader } from "../../machine/index.ts";
import { LIVE_MCP_PROCESS_TOKEN_HEADER } from "../../pptx-runtime/mcp/index.ts";
import { connectAgent, postJson } from "../../pptx-runtime/mcp/testing/agent.ts";
import { reportDeck, textBox } from "../../pptx-runtime/mcp/testing/decks.ts";
import { buildFromTemplate, editReport } from "../../pptx-runtime/mcp/testing/tool-tour.ts";
import { buildDeck, packageProblems, shapeXml, solidFillXml, tableXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";
import { nextEditor, openDeck, type Program, type SlidesEditor, startSlides, until } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { openedDeck, setText, textInFile } from "./behind-the-page.ts";

const PROCESS_TOKEN = "a-token-that-the-driving-program-chose";
/** Short, but long enough for the page to follow each move. */
const BETWEEN_MOVES_MS = 90;

function serverOf({ home }: Program): Promise<string> {
  return until("the agent server", () => /ready; live MCP listening at (\S+)/.exec(home.log)?.[1]);
}

async function connect(program: Program, capability?: string) {
  const agent = await connectAgent(await serverOf(program), capability);
  onTestFinished(agent.close);
  return agent;
}

async function connectWithLease(program: Program, workspaceRoot: string, threadId = "thread") {
  const request = { allowOpen: true, clientId: "test", workspaceRoot, threadId };
  const headers = { [LIVE_MCP_PROCESS_TOKEN_HEADER]: PROCESS_TOKEN };
  return connect(program, (await postJson(await serverOf(program), "/bootstrap", headers, request)).json.capability);
}

/** The colour of the pixel in the middle of the stage. */
async function colorShown({ stage }: SlidesEditor): Promise<number[]> {
  const { data, width, height, channels } = decode(await stage.screenshot());
  const at = (Math.floor(height / 2) * width + Math.floor(width / 2)) * channels;
  return [...data.subarray(at, at + 3)];
}

test("an MCP client without a lease can edit the open deck, and the person can undo its edits", async () => {
  // On A4 paper, the height of a page isn't a whole number of pixels.
  const editor = await openDeck(testHome(), buildDeck({ size: { cx: 10_692_000, cy: 7_560_000 } }));
  const agent = await connect(editor.program);
  const { width, height } = (await agent.call("get_native_capabilities")).json.canvas;
  const target = { slide: "s_1" };
  const overlay = editor.page.getByText("AI 正在编辑");

  await agent.callAtRevision("begin_ai_run");
  await overlay.waitFor();
  const cover = {
    op: "addElement",
    target,
    kind: "rect",
    offset: { x: 0, y: 0, cx: width, cy: height },
    fill: "#CC2200",
  };
  await agent.call("apply_ops", { slideId: "s_1", ops: [cover, { ...textBox("From the agent"), target }] });
  await agent.callAtRevision("commit_ai_run");
  await overlay.waitFor({ state: "hidden" });
  await expect.poll(() => colorShown(editor)).toEqual([0xcc, 0x22, 0]);
  const { png = Buffer.alloc(0) } = await agent.call("snapshot_slide", { slideIndex: 0 });
  expect([height % 1 > 0, readImageHeader(png)?.width]).toEqual([true, width]);

  await agent.callAtRevision("save_pptx");
  expect(editor.partsOnDisk()("ppt/slides/slide1.xml")).toContain("From the agent");
  await editor.click([900, 600]);
  await editor.press("ControlOrMeta+z");
  await expect.poll(() => colorShown(editor)).toEqual([255, 255, 255]);
  expect((await agent.call("read_slide", { slideIndex: 0 })).text).not.toContain("From the agent");

  await agent.callAtRevision("save_pptx");
  editor.program.requestQuit();
  expect(await editor.program.exited).toBe(0);
  expect(editor.program.home.log).toContain("reason=server-close");
});

test("during an agent's run, a person can save and undo their own edits, and the agent's are saved when it ends", async () => {
  const { editor, program, path } = await openedDeck();
  const agent = await connect(program);
  const write = (text: string) =>
    agent.call("apply_ops", { slideId: "s_1", ops: [{ ...textBox(text), target: { slide: "s_1" } }] });
  await agent.callAtRevision("begin_ai_run");
  await setText(editor, "Mine");
  await setText(editor, "Mistaken");
  await editor.press("ControlOrMeta+z");
  await write(" and the agent's");
  await editor.press("ControlOrMeta+s");
  await editor.page.getByText("已保存你的改动").first().waitFor();
  expect(textInFile(path)).toBe("Mine");
  await editor.press("ControlOrMeta+z");
  await editor.page.getByText("等它完成后再撤销").first().waitFor();
  await agent.callAtRevision("commit_ai_run");
  await expect.poll(() => textInFile(path)).toBe("Mine and the agent's");
});

test("a person can continue typing in a text while an agent moves its slide", async () => {
  const slides = ["One", "Two", "Three"].map((text) => shapeXml({ id: 2, box: [0, 0, 9_144_000, 1_828_800], text }));
  const editor = await openDeck(testHome(), buildDeck({ slides }));
  const agent = await connect(editor.program);
  const field = editor.page.getByRole("textbox", { name: "幻灯片文字" });
  await editor.click([20, 20], { clickCount: 2 });
  await field.waitFor();
  await editor.press("End");
  const text = "0123456789".repeat(4);
  const typing = editor.window.keyboard.type(text, { delay: 50 });
  for (const toPage of [3, 1, 2, 1, 3]) await agent.call("move_slide", { slideId: "s_1", toPage });
  await typing;
  await expect.poll(() => field.textContent()).toBe(`One${text}`);
  const written = async () => (await agent.call("get_deck_outline")).text.match(/(?<= ")\w+(?="$)/gm);
  await expect.poll(written).toEqual(["Two", "Three", `One${text}`]);
});

test("text that was typed without a pause is a single undo step, also if an agent has read it in between", async () => {
  const shape = shapeXml({ id: 2, box: [0, 0, 9_144_000, 1_828_800], text: "One" });
  const editor = await openDeck(testHome(), buildDeck({ slides: [shape] }));
  const agent = await connect(editor.program);
  const { keyboard } = editor.window;
  const field = editor.page.getByRole("textbox", { name: "幻灯片文字" });
  await editor.click([20, 20], { clickCount: 2 });
  await field.waitFor();
  await editor.press("End");
  // Pauses in typing separate the steps of undo. A busy machine may make some, so the page's clock only moves here.
  await editor.page.evaluate(
    "{ let now = Date.now(); Date.now = () => now; globalThis.pass = (ms) => { now += ms; }; }",
  );
  await keyboard.insertText(" first");
  await editor.page.evaluate("pass(1000)");
  for (const part of [" sec", "ond wo", "rd"]) {
    await keyboard.insertText(part);
    expect((await agent.call("read_slide", { slideId: "s_1" })).text).toContain(part);
  }
  const shown = async (key: string) => {
    await editor.press(key);
    return field.textContent();
  };
  const [undo, redo] = ["ControlOrMeta+z", "ControlOrMeta+y"];
  const texts = ["One first", "One", "One first", "One first second word"];
  expect([await shown(undo), await shown(undo), await shown(redo), await shown(redo)]).toEqual(texts);

  // The document takes the same steps after the text was left.
  await editor.press("Escape", "Escape");
  const saved = async (key: string) => {
    await editor.press(key);
    return /<a:t>(.*?)</.exec((await editor.save())("ppt/slides/slide1.xml"))?.[1];
  };
  expect([await saved(undo), await saved(undo), await saved(redo), await saved(redo)]).toEqual(texts);
});

test("a shape can be dragged while an agent moves its slide", async () => {
  const shape = shapeXml({
    id: 2,
    box: [1_270_000, 1_270_000, 2_540_000, 1_270_000],
    properties: solidFillXml("DDEEFF"),
  });
  const editor = await openDeck(testHome(), buildDeck({ slides: [shape, "", ""] }));
  const agent = await connect(editor.program);
  const { mouse } = editor.window;
  await mouse.move(...(await editor.pointAt([200, 150])));
  await mouse.down();
  await mouse.move(...(await editor.onScreen([300, 200])), { steps: 5 });
  await agent.call("move_slide", { slideId: "s_1", toPage: 3 });
  await editor.page.getByText("第 3 张，").waitFor();
  await mouse.move(...(await editor.onScreen([500, 350])), { steps: 5 });
  await mouse.up();
  await editor.answered();
  const [, x, y] = /<a:off x="(\d+)" y="(\d+)"/.exec((await editor.save())("ppt/slides/slide1.xml")) ?? [];
  expect([Number(x) / EMU_PER_PT, Number(y) / EMU_PER_PT].map(Math.round)).toEqual([400, 300]);
});

test("a slide show stays on its slide when an agent moves that slide", async () => {
  const editor = await openDeck(testHome(), buildDeck({ slides: ["", "", ""] }));
  const agent = await connect(editor.program);
  await editor.press("F5");
  await editor.page.locator('[data-position="0/0"]').waitFor();
  await agent.call("move_slide", { slideId: "s_1", toPage: 3 });
  await editor.page.locator('[data-position="2/0"]').waitFor();
});

test("a person can add slides while an agent keeps moving others", async () => {
  const editor = await openDeck(testHome(), buildDeck({ slides: ["", "", ""] }));
  const agent = await connect(editor.program);
  let isAdding = true;
  const moving = (async () => {
    for (let toPage = 1; isAdding; toPage = (toPage % 3) + 1) {
      await agent.call("move_slide", { slideId: "s_3", toPage });
      await setTimeout(BETWEEN_MOVES_MS);
    }
  })();
  for (let count = 4; count <= 13; count++) {
    await editor.press("Control+m");
    await editor.page.getByText(`共 ${count} 张`).waitFor();
  }
  isAdding = false;
  await moving;
  expect((await editor.save())("ppt/presentation.xml").match(/<p:sldId /g)).toHaveLength(13);
});

test("a person can fill a table and add rows with Tab while an agent keeps moving its slide", async () => {
  const box: [number, number, number, number] = [0, 0, 9_144_000, 1_828_800];
  const table = tableXml([Array(4).fill(""), Array(4).fill("")], { box });
  const editor = await openDeck(testHome(), buildDeck({ slides: [table, shapeXml({ id: 2, box, text: "Two" }), ""] }));
  const agent = await connect(editor.program);
  await editor.click([20, 20], { clickCount: 2 });
  await editor.page.getByRole("textbox", { name: "幻灯片文字" }).waitFor();
  const words = [..."abcdefghijkl"].map((letter) => letter.repeat(4));
  let isTyping = true;
  const moving = (async () => {
    for (let toPage = 1; isTyping; toPage = (toPage % 3) + 1) {
      await agent.call("move_slide", { slideId: "s_1", toPage });
      await setTimeout(BETWEEN_MOVES_MS);
    }
  })();
  for (const [at, word] of words.entries()) {
    if (at > 0) await editor.window.keyboard.press("Tab");
    await editor.window.keyboard.type(word, { delay: 25 });
  }
  isTyping = false;
  await moving;
  const written = async () => (await editor.save())("ppt/slides/slide1.xml").match(/(?<=<a:t>)\w+/g);
  await expect.poll(written).toEqual(words);
});

test("with a lease, an agent can open decks and use every tool, and files in the input folder don't change", async () => {
  const home = testHome();
  const program = await startSlides(home, { env: { QUORVEL_PPTX_PROCESS_TOKEN: PROCESS_TOKEN } });
  const original = reportDeck();
  const [folder, input] = [home.path("work"), home.write("work/input/report.pptx", original)];
  const opening = { workingPath: input, requestId: "open" };
  const agent = await connectWithLease(program, folder);
  await agent.call("open_pptx", opening);
  const editor = await nextEditor(program, input);
  const stranger = await connectWithLease(program, folder, "another thread");
  expect(await stranger.refusal("open_pptx", opening)).toContain("PPTX保存授权与当前编辑会话不匹配");
  const damaged = { ...opening, workingPath: home.write("work/output/damaged.pptx", "no deck") };
  expect(await stranger.refusal("open_pptx", damaged)).toContain("PPTX open failed");

  await editReport(agent, folder);
  await editor.page.getByText("共 5 张").waitFor();
  const { workingPath } = (await agent.callAtRevision("save_pptx")).json;
  expect([workingPath.startsWith(home.path("work/output")), readFileSync(input).equals(original)]).toEqual([
    true,
    true,
  ]);

  const builders = [stranger, await connectWithLease(program, folder)] as const;
  const built = await buildFromTemplate(builders, folder);
  const offered = (await agent.tools()).map(({ name }) => name);
  expect(offered.filter((name) => ![agent, ...builders].some(({ succeeded }) => succeeded.has(name)))).toEqual([]);
  for (const path of [workingPath, ...built]) expect(await packageProblems(readFileSync(path))).toEqual([]);
});
