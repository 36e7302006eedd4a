/**
 * Elements above an editor in the main window: the page's menus and dialogs, and the editor's own card for a region.
 */
import {
  changeSetting,
  editorInPanel,
  openSettings,
  resizeWindow,
  sidebarOf,
  startChat,
  until,
} from "../driver/index.ts";
import type { Walk } from "./camera.ts";
import { sampleDeck } from "./sample-deck.ts";

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { launcher, page, window } = chat;
  await chat.ask("你好", { text: "你好。" });
  launcher.program.launchAgain([home.write("年报.pptx", await sampleDeck())]);
  const editor = await editorInPanel(launcher, "年报");
  // The editor takes the focus a moment later, which would close a menu that has just been opened.
  await until("the editor's focus", () => editor.page.evaluate<boolean>("document.hasFocus()"));
  await openSettings(page);
  await camera.take(chat, "dialog");
  await window.keyboard.press("Escape");
  await editor.tab("审阅");
  await editor.button("选区优化").click();
  await camera.take(editor, "refine");
  await editor.click([200, 230]);
  await editor.page.getByRole("dialog", { name: "选区优化" }).getByRole("textbox").fill("改得更醒目一些");
  await camera.take(editor, "refine-chosen");
  await resizeWindow(window, 800, 640);
  await until("the narrow editor", () => editor.page.evaluate<boolean>("innerWidth > 700 && innerWidth < 800"));
  await camera.take(editor, "refine-small");
  await editor.press("Escape");
  const userMenu = () => sidebarOf(page).getByRole("button", { name: "用户菜单" });
  await userMenu().click();
  await camera.take(chat, "menu");
  await page.getByRole("menu").press("Escape");
  await changeSetting(page, "主题", "深色");
  await editor.page.locator("html[data-ui-theme=dark]").waitFor();
  await userMenu().click();
  await camera.take(chat, "menu-dark");
  await page.getByRole("menu").press("Escape");
  await openSettings(page);
  await camera.take(chat, "dialog-dark");
};
