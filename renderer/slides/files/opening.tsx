/** Putting another presentation in this one's place. The main process asks about unsaved work, and sends `onOpened`. */
import { useEffect, useState } from "react";
import { fileNameOf } from "../../../shared/index.ts";
import { Dialog, defineMessages, EmptyState, Icon, Spinner, showDialog } from "../../ui-kit/index.ts";
import { api, type EditorCommand, RENDER_FIT_WIDTH_PX, reportFailure, settle } from "../editor/index.ts";
import styles from "./files.module.css";

const t = defineMessages({
  newBlank: ["新建", "New"],
  open: ["打开…", "Open…"],
  recent: ["最近使用的文件…", "Recent Files…"],
  recentTitle: ["最近使用的文件", "Recent files"],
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
    const path = await showDialog<string | undefined>((close) => <RecentFiles close={close} />);
    if (!path) return;
    // The leave to open a listed file lasts a minute, and the list may have stood longer.
    await api.getRecentFiles();
    await api.openPptxPath(path, RENDER_FIT_WIDTH_PX);
  },
};

function RecentFiles({ close }: { close(path: string | undefined): void }) {
  const [paths, setPaths] = useState<readonly string[]>();
  useEffect(() => void api.getRecentFiles().then(setPaths, reportFailure), []);
  return (
    <Dialog title={t.recentTitle()} width={520} onClose={() => close(undefined)}>
      {!paths && <Spinner />}
      {paths?.length === 0 && <EmptyState icon="history" title={t.noneRecent()} />}
      {paths?.map((path) => (
        <button key={path} type="button" className={styles.recent} onClick={() => close(path)}>
          <Icon name="fileSlides" size={24} />
          <span>{fileNameOf(path)}</span>
          <small>{path}</small>
        </button>
      ))}
    </Dialog>
  );
}
