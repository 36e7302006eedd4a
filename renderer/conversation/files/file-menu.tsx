import type { ReactNode } from "react";
import { isOpenableDocument, UPLOAD_PREFIX } from "../../../shared/conversation/index.ts";
import { folderOf } from "../../../shared/index.ts";
import { type Command, ContextMenu, IconButton, Menu, toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { copySourceArtifact } from "../slides/index.ts";
import { findThread } from "../threads/index.ts";
import styles from "./file-menu.module.css";
import { t } from "./texts.ts";

interface FileMenuProps {
  readonly threadId: string;
  readonly name: string;
  readonly path: string;
}

async function saveCopy(path: string): Promise<void> {
  try {
    if (await invokeDesktopChannel("documents.saveCopy", { path })) toast(t.copySaved(), { tone: "success" });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.copyFailed() });
  }
}

function commandsFor(threadId: string, path: string): Command<unknown>[] {
  const openLocal = (target: string) =>
    callBackend("openLocal", { body: { path: target, projectPath: findThread(threadId)?.projectPath } }).catch(
      (error) => reportErrorToast(error, { fallbackTitle: t.openFailed() }),
    );
  const isUpload = path.startsWith(UPLOAD_PREFIX);
  return [
    {
      id: "file.continue",
      label: t.continueInNewThread,
      icon: "newChat",
      hidden: () => isUpload || !/\.pptx$/i.test(path),
      run: () =>
        copySourceArtifact(threadId, path).catch((error) =>
          reportErrorToast(error, { fallbackTitle: t.continueFailed() }),
        ),
    },
    {
      id: "file.open",
      label: t.openInSystem,
      icon: "externalLink",
      hidden: () => !isOpenableDocument(path),
      run: () => openLocal(path),
    },
    {
      id: "file.copy",
      label: t.saveCopy,
      icon: "save",
      // What lies in a folder of the person's own is there already.
      hidden: () => isUpload || !isDesktopApp() || findThread(threadId)?.isOwnFolder === true,
      run: () => saveCopy(path),
    },
    {
      id: "file.folder",
      label: t.openFolder,
      icon: "open",
      hidden: () => isUpload,
      run: () => openLocal(folderOf(path)),
    },
  ];
}

export function FileMenu({ threadId, name, path }: FileMenuProps) {
  const trigger = <IconButton icon="more" size="sm" label={t.actions({ name })} />;
  return <Menu items={() => commandsFor(threadId, path)} align="end" trigger={trigger} />;
}

interface FileContextMenuProps extends Omit<FileMenuProps, "name"> {
  readonly children: ReactNode;
}

/** The same on the right button, over the whole of a card. An upload has an address in place of a path. */
export function FileContextMenu({ threadId, path, children }: FileContextMenuProps) {
  return (
    <ContextMenu items={() => commandsFor(threadId, path)} className={styles.area}>
      {children}
    </ContextMenu>
  );
}
