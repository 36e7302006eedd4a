/**
 * Opens another presentation in place of the present one. The main process asks about unsaved work, and sends
 * `onOpened`.
 */
import { chooseRecentFile, defineMessages } from "../../ui-kit/index.ts";
import { api, type EditorCommand, RENDER_FIT_WIDTH_PX, settle } from "../editor/index.ts";

const t = defineMessages({
  newBlank: ["新建", "New"],
  open: ["打开…", "Open…"],
  recent: ["最近使用的文件…", "Recent Files…"],
  noneRecent: ["打开或保存过的演示文稿会显示在这里", "Presentations that you open or save will be listed here"],
});

export const newBlank: EditorCommand = {
  id: "file.new",
  label: t.newBlank,
  icon: "newFile",
  keys: ["Mod+N"],
  async run() {
    await settle();
    await api.newBlank(RENDER_FIT_WIDTH_PX);
  },
};

export const open: EditorCommand = {
  id: "file.open",
  label: t.open,
  icon: "open",
  keys: ["Mod+O"],
  async run() {
    await settle();
    await api.openPptx(RENDER_FIT_WIDTH_PX);
  },
};

export const openRecent: EditorCommand = {
  id: "file.recent",
  label: t.recent,
  icon: "history",
  async run() {
    await settle();
    const paths = await api.getRecentFiles();
    const path = await chooseRecentFile({ paths, icon: "fileSlides", none: t.noneRecent() });
    if (!path) return;
    // A listed file may be opened for a minute after the list was read, and the dialog may have been open for longer.
    await api.getRecentFiles();
    await api.openPptxPath(path, RENDER_FIT_WIDTH_PX);
  },
};
