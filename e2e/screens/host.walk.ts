import { renameSync } from "node:fs";
import { records, writeGeneration } from "../../pptx-runtime/persistence/testing/journal-records.ts";
import { answerDialog, hurriedClock, nextSlidesPage, openDeck, pressClose, resizeWindow } from "../driver/index.ts";
import { storeIn } from "../slides-host/recovery-store.ts";
import type { Walk } from "./camera.ts";
import { sampleDeck } from "./sample-deck.ts";

/** The host's questions before a possible loss of data, and its error messages. */
export const walk: Walk = async (home, camera) => {
  await writeGeneration(storeIn(home), "earlier", [records.checkpoint(1)]);
  const { env, hurry } = hurriedClock(home);
  const editor = await openDeck(home, sampleDeck(), env);
  const { window, page, program } = editor;
  // The message boxes are drawn by the window, above its page.
  const shell = { window, page: window.mainFrame() };
  const takeBox = async (name: string, text: string, answer?: string) => {
    await window.getByRole("dialog").getByText(text).first().waitFor();
    await camera.take(shell, name);
    if (answer) await answerDialog(window, answer);
  };
  const edit = () => editor.ask(({ slidesApi }) => slidesApi.addBlankSlide({ sourceIndex: 0, fitWidthPx: 960 }));

  await takeBox("recovered-work", "有更改尚未保存", "稍后");
  await edit();
  await pressClose(window);
  await takeBox("unsaved-at-close", "关闭前是否保存", "取消");

  renameSync(editor.path, home.path("moved.pptx"));
  await hurry(() => page.getByText("自动保存已暂停").waitFor());
  await camera.take(editor, "autosave-paused");
  program.requestQuit();
  await takeBox("unsaved-at-quit", "尚未保存", "全部保存");
  await takeBox("file-gone-at-quit", "已被移动或删除", "取消");

  renameSync(storeIn(home), home.path("away"));
  await edit();
  await hurry(() => window.getByRole("dialog").waitFor());
  await takeBox("protection-off", "崩溃保护已关闭", "确定");

  program.launchAgain([home.write("broken.pptx", "This is no archive")]);
  const broken = await nextSlidesPage(program);
  await resizeWindow(broken.window, 1440, 900);
  await broken.page.getByRole("alert").waitFor();
  await camera.takeMain(broken, "broken-file");

  await editor.ask(({ slidesRuntime }) => slidesRuntime.reportBootstrapFailure("SLIDES_BOOTSTRAP_FAILED"));
  await takeBox("page-stopped", "渲染器已停止");
};
