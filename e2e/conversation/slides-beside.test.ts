import { readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import type { ScriptedCall } from "../../ai-core/testing/index.ts";
import { textBox } from "../../pptx-runtime/mcp/testing/decks.ts";
import { unzipParts } from "../../pptx-runtime/testing/index.ts";
import { deferred } from "../../shared/index.ts";
import {
  answerDialog,
  CHAT_API_KEY,
  Chat,
  closeDialogOf,
  closePanelTab,
  editorInPanel,
  fileCards,
  noticed,
  panelOf,
  panelTab,
  pickAttachments,
  pickPath,
  pointAt,
  resizeWindow,
  restart,
  type SlidesEditor,
  shownInPassing,
  shownPath,
  sidebarOf,
  startChat,
  startLauncher,
  surfacesOf,
  threadListOf,
  until,
  uploadsEnded,
  workbookInPanel,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { answered, send } from "../slides/ai-panel.ts";
import { chooseSlide } from "../slides/slide-list.ts";
import {
  checkpointed,
  deckSaying,
  homeWithoutAutosave,
  setText,
  shown,
  textInFile,
} from "../slides-host/behind-the-page.ts";

const newDeck = (name: string): ScriptedCall => ({
  name: "open_pptx",
  input: { workingPath: `output/${name}.pptx`, createIfMissing: true },
});
const page = (text: string): ScriptedCall => ({ name: "append_slide", input: { ops: [textBox(text)], unit: "px" } });

function textsIn(path: string): string[] {
  const slides = [...unzipParts(readFileSync(path))].filter(([name]) => /^ppt\/slides\/slide\d+\.xml$/.test(name));
  return slides.flatMap(([, xml]) => /<a:t>([^<]*)/.exec(Buffer.from(xml).toString())?.[1] ?? []).sort();
}

const hasSlides = (editor: SlidesEditor, count: number) => editor.page.getByText(`共 ${count} 张`).waitFor();

/** Matches the name of a copy, to which the time is added. */
const copyOf = (name: string) => new RegExp(`${name}_\\d+`);

/** Waits until no agent uses the document any more, because it can't be saved before. */
async function isFreeAgain(editor: SlidesEditor, text: string): Promise<void> {
  await setText(editor, text);
  await until("the person's save", () =>
    editor.ask(({ slidesApi }) =>
      slidesApi.save().then(
        () => true,
        () => false,
      ),
    ),
  );
  expect(await shown(editor)).toContain(text);
}

async function lastRequestAfter(chat: Chat, act: () => Promise<unknown>) {
  const count = chat.model.requests.length;
  chat.model.script({ text: `答复${count}` });
  await act();
  await chat.list.getByText(`答复${count}`).waitFor();
  await chat.idle();
  expect(chat.model.requests).toHaveLength(count + 1);
  return chat.model.requests[count]!;
}

test("slides appear beside the thread as an agent makes them, and AI commands of the editor ask in that thread", async () => {
  const home = homeWithoutAutosave();
  const chat = await startChat(home);
  const pause = deferred<void>();
  chat.model.script(
    { toolCalls: [newDeck("新品")] },
    { toolCalls: [page("Market")] },
    { toolCalls: [page("Product"), page("Plan")], hold: pause.promise },
    { text: "三页都做好了。" },
  );
  await chat.send("做三页幻灯片");
  await hasSlides(await editorInPanel(chat.launcher, "新品"), 2);
  pause.resolve();
  await chat.list.getByText("三页都做好了。").waitFor();
  await chat.idle();
  const editor = await editorInPanel(chat.launcher, "新品.pptx");
  await hasSlides(editor, 4);
  expect(textsIn(editor.path)).toEqual(["Market", "Plan", "Product"]);
  expect(await surfacesOf(chat.launcher)).toHaveLength(1);

  await chooseSlide(editor, 2);
  await editor.tab("审阅");
  chat.model.script({ status: 401, error: "Not now" });
  await editor.button("翻译").click();
  await editor.page.getByText("英语", { exact: true }).click();
  const retry = chat.list.getByRole("button", { name: "重试" });
  await retry.waitFor();
  const translation = await lastRequestAfter(chat, () => retry.click());
  expect([translation.tools.includes("read_slide"), translation.tools.includes("write_file")]).toEqual([true, false]);
  const check = await lastRequestAfter(chat, () => editor.button("事实核查").click());
  expect(check.userTexts.at(-1)).toContain("不要修改文稿");
  expect(check.userTexts.at(-1)).toMatch(/looking at 新品.*, page 2 \(slideId s_/);
  const edit = await lastRequestAfter(chat, async () => {
    await editor.button("选区优化").click();
    await editor.page.getByText("点击幻灯片元素").waitFor();
    await editor.click([90, 90]);
    await editor.press("ControlOrMeta+a");
    await editor.page.getByRole("dialog", { name: "选区优化" }).getByRole("textbox").pressSequentially("改成红色\n");
  });
  expect(edit.userTexts.at(-1)).toMatch(/页码：2；选中元素映射：\[\{"sourceId".*\n用户指令：改成红色/s);
  const asked = chat.questions.filter({ hasText: "改成红色" });
  const region = asked.getByTestId("ppt-region-selection-preview-card").getByRole("img", { name: "PPT选区" });
  await expect.poll(() => region.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(20);

  // When a question is reworded, the text that the program had added around it stays. A question that the program has
  // written itself can't be edited.
  await chat.idle();
  expect(await chat.questions.nth(-2).getByRole("button", { name: "编辑" }).count()).toBe(0);
  await chat.write("等会儿再说");
  await chat.questions.last().getByRole("button", { name: "编辑" }).click();
  await expect.poll(() => chat.editor.textContent()).toBe("改成红色");
  const reworded = await lastRequestAfter(chat, async () => {
    await chat.write("改成蓝色");
    await chat.editor.press("Enter");
  });
  expect(reworded.userTexts.at(-1)).toMatch(/页码：2；选中元素映射：\[\{"sourceId".*\n用户指令：改成蓝色/s);
  await expect.poll(() => chat.editor.textContent()).toBe("等会儿再说");

  const again = await restart(chat.launcher);
  await threadListOf(again.page).getByRole("link", { name: "做三页幻灯片" }).click();
  await hasSlides(await editorInPanel(again, "新品.pptx"), 4);
  await panelOf(again.page)
    .getByRole("button", { name: /^关闭 新品/ })
    .click();
  await panelOf(again.page).waitFor({ state: "detached" });
  await fileCards(new Chat(again, chat.model)).getByRole("button").first().press("Enter");
  await hasSlides(await editorInPanel(again, "新品.pptx"), 4);
});

test("the person edits by hand while the agent goes on, and both are in the file", async () => {
  const chat = await startChat(homeWithoutAutosave());
  const pause = deferred<void>();
  const retitle = { op: "setText", target: { slide: 1, el: "e_2" }, paragraphs: [{ runs: [{ text: "Other" }] }] };
  chat.model.script(
    { toolCalls: [newDeck("新品"), page("Market")] },
    { toolCalls: [page("Plan"), { name: "apply_ops", input: { ops: [retitle] } }], hold: pause.promise },
    { text: "都做好了。" },
  );
  await chat.send("做两页幻灯片");
  const editor = await editorInPanel(chat.launcher, "新品");
  await hasSlides(editor, 2);
  await chooseSlide(editor, 2);

  await editor.click([90, 115], { clickCount: 2 });
  const field = editor.page.getByRole("textbox", { name: "幻灯片文字" });
  await field.waitFor();
  await editor.press("End");
  await editor.type(" share");
  await editor.press("Escape");
  await field.waitFor({ state: "detached" });
  const secondSlide = () =>
    editor.ask(async ({ slidesApi }) => JSON.stringify(await slidesApi.query({ kind: "slide", slideIndex: 1 })));
  await expect.poll(secondSlide).toContain("share");
  await editor.press("ArrowRight");
  await editor.click([90, 115], { clickCount: 2 });
  await field.waitFor();
  await editor.press("End");
  await editor.type("s");
  pause.resolve();
  await chat.list.getByText("都做好了。").waitFor();
  await chat.idle();
  expect(textsIn((await editorInPanel(chat.launcher, "新品.pptx")).path)).toEqual(["Market shares", "Plan"]);
  expect(chat.model.requests.at(-1)?.toolOutputs.slice(-2)).toEqual([
    expect.stringContaining("The person is editing the deck too"),
    expect.stringContaining("Market shares"),
  ]);
});

test("a deck that the person saves elsewhere stays beside its thread, and so do its agents, also after a restart", async () => {
  const home = homeWithoutAutosave();
  const chat = await startChat(home);
  await chat.ask("做一页幻灯片", { toolCalls: [newDeck("新品"), page("Market")] }, { text: "做好了。" });
  const editor = await editorInPanel(chat.launcher, "新品.pptx");
  const path = home.path("季度发布.pptx");
  await chooseSlide(editor, 2);
  await editor.press("ControlOrMeta+Shift+s");
  expect(await chat.window.getByRole("dialog").getByLabel("位置").inputValue()).toBe(home.folder);
  await pickPath(chat.window, path);
  const moved = await editorInPanel(chat.launcher, "季度发布.pptx");

  await chat.ask("再加一页", { toolCalls: [page("Plan")] }, { text: "加好了。" });
  await hasSlides(moved, 3);
  expect(await fileCards(chat).count()).toBe(1);
  await chooseSlide(moved, 2);
  await moved.save();
  expect(textsIn(path)).toEqual(["Market", "Plan"]);

  const book = { name: "open_xlsx", input: { workingPath: "output/预算.xlsx", createIfMissing: true } };
  await chat.ask("做个预算", { toolCalls: [book] }, { text: "做好了。" });
  await panelTab(chat.page, "预算.xlsx").click();
  await chat.ask("汇报最后再加一页", { toolCalls: [page("End")] }, { text: "也加好了。" });
  await panelTab(chat.page, "季度发布.pptx").click();
  await hasSlides(moved, 4);
  await chooseSlide(moved, 2);
  await shownInPassing(moved.page, "[role$=dialog]", "演示文稿已保存", () => moved.save());
  await panelTab(chat.page, "预算.xlsx").click();
  // The notice disappears on time, even though a hidden editor doesn't draw.
  await moved.page.getByText("演示文稿已保存").waitFor({ state: "hidden" });
  await panelTab(chat.page, "季度发布.pptx").click();
  await editorInPanel(chat.launcher, "季度发布.pptx");

  const again = await restart(chat.launcher);
  await threadListOf(again.page).getByRole("link", { name: "做一页幻灯片" }).click();
  await hasSlides(await editorInPanel(again, "季度发布.pptx"), 4);
  expect(new URL(again.page.url()).pathname).toContain("/thread/");
});

test("a document that the person saves under another name while an agent edits it is opened there by its card", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const [deckSaved, bookSaved] = [deferred<void>(), deferred<void>()];
  const value = (address: string) => ({
    name: "propose_operations",
    input: { summary: "填写", operations: [{ op: "set_cell", sheetId: "sheet-1", address, value: 7 }] },
  });
  chat.model.script(
    { toolCalls: [newDeck("新品"), page("Market")] },
    { toolCalls: [page("Plan")], hold: deckSaved.promise },
    { text: "幻灯片做好了。" },
  );
  await chat.send("做两页幻灯片");
  const editor = await editorInPanel(chat.launcher, "新品");
  await hasSlides(editor, 2);
  await chooseSlide(editor, 2);
  await editor.press("ControlOrMeta+Shift+s");
  await pickPath(chat.window, home.path("发布终稿.pptx"));
  await panelTab(chat.page, "发布终稿.pptx").waitFor();
  deckSaved.resolve();
  await chat.list.getByText("幻灯片做好了。").waitFor();
  await chat.idle();
  expect(chat.model.requests.at(-1)?.toolOutputs.at(-1)).toContain("发布终稿.pptx now");
  await until("the deck is saved", () => textsIn(home.path("发布终稿.pptx")).length === 2);
  await closePanelTab(chat.page, "发布终稿.pptx");
  await panelTab(chat.page, "发布终稿.pptx").waitFor({ state: "hidden" });
  await fileCards(chat).click();
  await hasSlides(await editorInPanel(chat.launcher, "发布终稿.pptx"), 3);

  const book = { name: "open_xlsx", input: { workingPath: "output/值班表.xlsx", createIfMissing: true } };
  chat.model.script(
    { toolCalls: [book] },
    { toolCalls: [value("A1")] },
    { toolCalls: [value("A2")], hold: bookSaved.promise },
    { text: "值班表做好了。" },
  );
  await chat.send("做值班表");
  const workbook = await workbookInPanel(chat, "值班表.xlsx");
  await until("the first value", () => chat.model.requests.at(-1)?.toolOutputs.length === 5);
  await pointAt(workbook.getByRole("button", { name: "文件", exact: true }));
  await workbook.getByRole("button", { name: "文件", exact: true }).click();
  await workbook.getByRole("menuitem", { name: "另存为…" }).click();
  await pickPath(chat.window, home.path("值班终稿.xlsx"));
  await panelTab(chat.page, "值班终稿.xlsx").waitFor();
  bookSaved.resolve();
  await chat.list.getByText("值班表做好了。").waitFor();
  await chat.idle();
  expect(chat.model.requests.at(-1)?.toolOutputs.at(-1)).toContain("值班终稿.xlsx now");
  expect(await fileCards(chat).last().textContent()).toContain("值班终稿");
});

test("the editor's panel works with the conversation's model until it has its own, and says so", async () => {
  const chat = await startChat(homeWithoutAutosave());
  await chat.ask("你好", { text: "你好！" });
  await chat.addModel("large");
  await chat.page.getByRole("button", { name: "模型：small" }).click();
  await chat.page.getByRole("button", { name: "large" }).click();
  await sidebarOf(chat.page).getByRole("link", { name: "文档" }).click();
  await chat.page.getByRole("button", { name: "新建演示文稿", exact: true }).click();
  const editor = await editorInPanel(chat.launcher, "未命名演示文稿");
  await setText(editor, "Original");
  await pointAt(editor.button("AI 助手"));
  await editor.button("AI 助手").click();
  await editor.page.getByText("使用会话的模型").waitFor();
  chat.model.script({ toolCalls: [{ name: "read_slide", input: { slideIndex: 0 } }] }, { text: "读过了" });
  await send(editor, "看看这一页");
  await answered(editor, "读过了");
  expect(chat.model.requests.at(-1)).toMatchObject({
    apiKey: CHAT_API_KEY,
    model: "large",
    toolOutputs: [expect.stringContaining("Original")],
  });
});

test("an agent edits a copy of an uploaded deck, in one undo step, and the editor is unlocked when the agent stops", async () => {
  const home = homeWithoutAutosave();
  const chat = await startChat(home);
  const original = deckSaying("Original");
  const chooser = chat.window.waitForEvent("filechooser");
  await sidebarOf(chat.page).getByRole("link", { name: "文档" }).click();
  await chat.page.getByRole("button", { name: "上传演示文稿" }).click();
  await (await chooser).setFiles(home.write("年报.pptx", original));
  const base = await editorInPanel(chat.launcher, "年报.pptx");

  await chat.ask("加两页", { toolCalls: [page("One"), page("Two")] }, { text: "加好了。" });
  const editor = await editorInPanel(chat.launcher, copyOf("年报"));
  expect(textsIn(editor.path)).toEqual(["One", "Original", "Two"]);
  expect(readFileSync(base.path).equals(original)).toBe(true);
  await editor.button("撤销").click();
  await hasSlides(editor, 1);

  chat.model.script({ toolCalls: [page("Stopped")] }, { text: "还在做", hold: true });
  await chat.send("再加一页");
  await chat.list.getByText("还在做").waitFor();
  await chat.stopButton.click();
  await isFreeAgain(editor, "AfterStop");
  await chat.idle();

  const away = deferred<void>();
  chat.model.script({ toolCalls: [newDeck("附录"), page("Away")], hold: away.promise }, { text: "附录好了。" });
  await chat.send("另做附录");
  await chat.goHome();
  away.resolve();
  const appendix = join(dirname(editor.path), "附录.pptx");
  await expect.poll(() => textsIn(appendix)).toContain("Away");
  expect(chat.page.url()).not.toMatch(/thread|slides/);
  await chat.open("年报");
  expect(await shownPath(chat.page, "附录.pptx")).toBe(appendix);
  await chat.idle();

  await panelOf(chat.page).getByRole("button", { name: /^年报/ }).click();
  await editorInPanel(chat.launcher, "年报");
  chat.model.script({ toolCalls: [page("Killed")] }, { text: "做到一半", hold: true });
  await chat.send("最后一页");
  await chat.list.getByText("做到一半").waitFor();
  process.kill(chat.launcher.services.ApiPid, "SIGKILL");
  await isFreeAgain(editor, "AfterKill");
});

test("after a crash, changes to a deck that was handed in still go to a copy in its thread", async () => {
  const home = homeWithoutAutosave();
  const chat = await startChat(home);
  await pickAttachments(chat, { "年报.pptx": deckSaying("Original") });
  await uploadsEnded(chat);
  await chat.ask("看看", { text: "看过了。" });
  await chat.questions.getByRole("button", { name: "年报.pptx" }).click();
  const typed = await editorInPanel(chat.launcher, "年报.pptx");
  await setText(typed, "Unsaved");
  await checkpointed(typed, 1);
  await chat.launcher.program.kill();

  const again = await startLauncher(home, { env: chat.launcher.program.env });
  await answerDialog(again.window, "恢复");
  const recovered = await editorInPanel(again, "年报.pptx");
  await expect.poll(() => shown(recovered)).toContain("Unsaved");
  await recovered.press("ControlOrMeta+s");
  await editorInPanel(again, copyOf("年报"));
  // The browser deletes folders of its own at any time, so its data isn't searched.
  const stored = home.path(".quorvel");
  const decks = readdirSync(stored, { recursive: true, encoding: "utf8" }).filter((name) => /年报.*pptx$/.test(name));
  expect(decks.filter((name) => textInFile(join(stored, name)) !== "Original")).toEqual([
    expect.stringMatching(/output.年报_\d+_\d+\.pptx$/),
  ]);
  // The presentation has opened beside its conversation.
  await again.page.getByRole("button", { name: "会话文件", exact: true }).click();
  await again.page.getByRole("dialog", { name: "会话文件" }).getByText("最近保存").waitFor();
});

test("decks of the person's own fit the panel, are saved before they make room for others, and ask when closed", async () => {
  const home = homeWithoutAutosave();
  const [a = "", b = "", c = ""] = ["a", "b", "c"].map((name) => home.write(`${name}.pptx`, deckSaying("Original")));
  const launcher = await startLauncher(home, { args: [a], env: { QUORVEL_PPTX_MAX_RESIDENT_SURFACES: "2" } });
  const { page: shell, window } = launcher;
  async function open(path: string, name: string) {
    await panelOf(shell).getByRole("button", { name: "文档", exact: true }).click();
    await shell.getByRole("button", { name: "打开文件…" }).click();
    await pickPath(window, path);
    return editorInPanel(launcher, name);
  }
  async function answer(name: string, button: string) {
    await closePanelTab(shell, name);
    const question = await closeDialogOf(launcher);
    // Until the browser has drawn the new view, clicks go to the one below it. So this presses a key, and repeats it
    // until it takes effect.
    await until("the answer", async () => {
      await question
        .getByRole("button", { name: button, exact: true })
        .press("Enter", { timeout: 1000 })
        .catch(() => {});
      return (await surfacesOf(launcher)).every(({ pendingClose }) => pendingClose === null);
    });
  }

  const first = await editorInPanel(launcher, "a.pptx");
  const view = await first.page.frameElement();
  const overhang = async () => {
    const [slot, placed] = await Promise.all([
      shell.locator("[data-native-surface-slot]").boundingBox(),
      view.boundingBox(),
    ]);
    const sides = ["x", "y", "width", "height"] as const;
    return Math.max(...sides.map((side) => Math.abs((slot?.[side] ?? 0) - (placed?.[side] ?? -99))));
  };
  await resizeWindow(window, 1200, 760);
  await expect.poll(overhang).toBeLessThan(2);
  // This uses the keyboard, because the browser may still send clicks to a view that has just disappeared.
  await sidebarOf(shell).getByRole("link", { name: "定时任务" }).press("Enter");
  await shell.getByRole("heading", { name: "定时任务", exact: true }).waitFor();
  await expect.poll(() => view.isVisible()).toBe(false);
  await sidebarOf(shell).getByRole("link", { name: "文档" }).press("Enter");
  await launcher.invoke({ channel: "fontScale.set", payload: { value: 1.15 } });
  await expect.poll(() => view.isVisible()).toBe(true);
  await expect.poll(() => shell.evaluate("innerWidth")).toBeLessThan(1100);
  await expect
    .poll(async () => Math.round(((box) => (box?.x ?? 0) + (box?.width ?? 0))(await view.boundingBox()) / 4))
    .toBe(300);
  await launcher.invoke({ channel: "fontScale.set", payload: { value: 1 } });
  await expect.poll(overhang).toBeLessThan(2);

  await setText(first, "Reclaimed");
  const second = await open(b, "b.pptx");
  const third = await open(c, "c.pptx");
  await noticed(shell, "已自动保存并关闭“a.pptx”");
  expect(textInFile(a)).toBe("Reclaimed");
  await closePanelTab(shell, "a.pptx");
  await open(b, "b.pptx");
  await open(c, "c.pptx");
  expect((await surfacesOf(launcher)).map(({ title }) => title)).toEqual(["a.pptx", "b.pptx", "c.pptx"]);

  await setText(third, "Kept");
  await answer("c.pptx", "取消");
  await editorInPanel(launcher, "c.pptx");
  await answer("c.pptx", "保存");
  await editorInPanel(launcher, "b.pptx");
  await setText(second, "Dropped");
  await answer("b.pptx", "不保存");
  await panelOf(shell).waitFor({ state: "detached" });
  expect([textInFile(b), textInFile(c)]).toEqual(["Original", "Kept"]);
});
