import { expect, test } from "vitest";
import { deferred } from "../../shared/index.ts";
import {
  changeSetting,
  closeDialogOf,
  editorInPanel,
  panelOf,
  pickFromThreadMenu,
  resizeWindow,
  sidebarOf,
  startChat,
  surfacesOf,
  until,
} from "../driver/index.ts";
import { REVIEW_CALLS } from "../screens/agent-deck.ts";
import { deckSaying, homeWithoutAutosave, setText, shown } from "../slides-host/behind-the-page.ts";

/** Cuts the page's connection to the editors: its requests for snapshots are dropped until the page is loaded again. */
const CUT_THE_LINE = `{
  const { dispatchEvent } = EventTarget.prototype;
  EventTarget.prototype.dispatchEvent = function (event) {
    return event.detail?.value?.[0]?.kind !== "snapshot" && dispatchEvent.call(this, event);
  };
  void (globalThis.isCut = true);
}`;

test("an editor opens without taking the focus, survives a lost connection, and can be closed during an agent's task", async () => {
  const chat = await startChat(homeWithoutAutosave());
  const { launcher } = chat;
  const typing = deferred<void>();
  chat.model.script({ toolCalls: REVIEW_CALLS.slice(0, 2), hold: typing.promise }, { text: "封面好了。" });
  await chat.send("做个封面");
  await chat.write("写到");
  typing.resolve();
  await chat.list.getByText("封面好了。").waitFor();
  await chat.idle();
  const editor = await editorInPanel(launcher, "回顾");
  await chat.window.keyboard.type("half");
  await expect.poll(() => chat.editor.textContent()).toBe("写到half");

  await chat.page.evaluate(CUT_THE_LINE);
  await editor.ask(({ slidesApi }) => slidesApi.undo());
  await until("the reload", () => chat.page.evaluate("!globalThis.isCut").catch(() => false));
  await expect.poll(() => chat.editor.textContent()).toBe("写到half");
  await editorInPanel(launcher, "回顾");
  expect(await surfacesOf(launcher)).toMatchObject([{ dirty: true, surfaceEpoch: 1 }]);

  // Shortly after a reload, the page doesn't reload itself a second time.
  await chat.page.evaluate(CUT_THE_LINE);
  await editor.ask(({ slidesApi }) => slidesApi.redo());
  await panelOf(chat.page).getByText("与编辑器的连接已中断").waitFor();
  await chat.reload();
  await editorInPanel(launcher, "回顾");

  const close = panelOf(chat.page).getByRole("button", { name: /^关闭 / });
  const look = { name: "get_deck_outline", input: {} };
  await editor.ask(({ slidesApi }) => slidesApi.undo());
  const looking = deferred<void>();
  chat.model.script({ toolCalls: [look] }, { text: "有一页", hold: looking.promise });
  await chat.send("有几页");
  await chat.list.getByText("有一页").waitFor();
  await close.click();
  await editor.button("仍要关闭").waitFor();
  looking.resolve();
  // The task has ended meanwhile, so only the question about unsaved changes is left.
  const dialog = await closeDialogOf(launcher);
  await dialog.getByText("关闭前是否保存").waitFor();
  await dialog.getByRole("button", { name: "取消" }).click();

  chat.model.script({ toolCalls: [look, ...REVIEW_CALLS.slice(2, 3)] }, { text: "还在做", hold: true });
  await chat.send("再加一页");
  await chat.list.getByText("还在做").waitFor();
  await close.click();
  await editor.button("仍要关闭").press("Enter");
  await closeDialogOf(launcher);
  await dialog.getByText("它这次所做的修改会被撤回").waitFor();
  await dialog.getByRole("button", { name: "中止操作" }).click();
});

test("a person's own deck stays visible beside menus and toasts, can start a conversation, and is restored after a crash", async () => {
  const home = homeWithoutAutosave();
  const chat = await startChat(home);
  const { launcher } = chat;
  await chat.ask("你好", { text: "你好。" });
  await changeSetting(chat.page, "主题", "深色");
  async function open(name: string) {
    launcher.program.launchAgain([home.write(name, deckSaying("Original"))]);
    return editorInPanel(launcher, name);
  }
  await setText(await open("other.pptx"), "Other");
  const editor = await open("own.pptx");
  const view = await editor.page.frameElement();

  // In such a small and enlarged window, the menu covers a part of the editor.
  await resizeWindow(chat.window, 800, 640);
  await launcher.invoke({ channel: "fontScale.set", payload: { value: 1.15 } });
  await expect.poll(() => chat.page.evaluate("innerWidth")).toBeLessThan(700);
  const userMenu = sidebarOf(chat.page).getByRole("button", { name: "用户菜单" });
  const menu = chat.page.getByRole("menu");
  const settings = chat.page.getByRole("dialog", { name: "设置" });
  // Until the browser has drawn the view again, clicks on or near it can get lost, so they are repeated.
  await until("the settings", async () => {
    if (await settings.isVisible()) return true;
    if (!(await menu.isVisible())) await userMenu.press("Enter");
    const [x = 0, y = 0] = await menu.getByText("设置", { exact: true }).evaluate((element) => {
      const { left, top, width, height } = element.getBoundingClientRect();
      return [left + width / 2, top + height / 2];
    });
    await chat.window.mouse.click(x * 1.15, y * 1.15);
    return settings.waitFor({ timeout: 8000 }).then(
      () => true,
      () => false,
    );
  });
  await settings.getByRole("button", { name: "关闭" }).press("Enter");
  await expect.poll(() => view.isVisible()).toBe(true);
  await userMenu.press("Enter");
  await menu.waitFor();
  expect(await view.isVisible()).toBe(true);
  // If this click went to the page below, the menu would close as well, but the focus would stay in the page.
  await until("the pointer over the editor", async () => {
    await chat.window.mouse.move(700, 400);
    return editor.page.evaluate<boolean>("document.documentElement.matches(':hover')");
  });
  await until("the menu's end", async () => {
    await chat.window.mouse.click(700, 400);
    return !(await menu.isVisible());
  });
  await expect.poll(() => editor.page.evaluate("document.hasFocus()")).toBe(true);
  await launcher.invoke({ channel: "fontScale.set", payload: { value: 1 } });
  await resizeWindow(chat.window, 1440, 900);
  // For a short time, the browser still sends pointer events to the place where the view was.
  const thread = sidebarOf(chat.page).getByRole("link", { name: "你好" });
  await until("the thread under the pointer", async () => {
    await chat.window.mouse.move(700, 400);
    await thread.hover();
    return thread.evaluate((link) => link.matches(":hover"));
  });

  const [toast] = await Promise.all([
    chat.page.getByRole("dialog", { name: "已归档" }).boundingBox(),
    pickFromThreadMenu(chat.page, "你好", "归档"),
  ]);
  const slot = await chat.page.locator("[data-native-surface-slot]").boundingBox();
  expect(toast ? toast.y + toast.height : Number.NaN).toBeLessThanOrEqual(slot?.y ?? 0);

  await editorInPanel(launcher, "own.pptx");
  await editor.page.getByRole("tab", { name: "审阅" }).press("Enter");
  // Asking about a presentation that has no thread creates one, and moves the presentation beside it.
  chat.model.script({ text: "没有发现问题。" });
  await editor.button("事实核查").press("Enter");
  await chat.list.getByText("没有发现问题。").waitFor();
  await chat.questions.getByText("请核查").waitFor();
  await editorInPanel(launcher, "own.pptx");

  await setText(editor, "Unsaved");
  const session = await chat.window.context().newCDPSession(editor.page);
  const crashed = new Promise((resolve) => chat.window.once("crash", resolve));
  session.send("Page.crash").catch(() => {});
  await crashed;
  const again = await launcher.rejoin();
  await again.page.getByRole("button", { name: "恢复编辑器" }).press("Enter");
  expect(await shown(await editorInPanel(again, "own.pptx"))).toContain("Unsaved");
  expect(await surfacesOf(again)).toMatchObject([{ surfaceEpoch: 1, dirty: true }, { surfaceEpoch: 2 }]);
});
