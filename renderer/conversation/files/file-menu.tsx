import type { ReactNode } from "react";
import { isOpenableDocument, UPLOAD_PREFIX } from "../../../shared/conversation/index.ts";
import { folderOf, isSamePath } from "../../../shared/index.ts";
import { slidePageNumber } from "../../previews/index.ts";
import { type Command, ContextMenu, IconButton, Menu, toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { getThreadState } from "../chat/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { copyPagedDeck, copySourceArtifact } from "../slides/index.ts";
import { findThread } from "../threads/index.ts";
import styles from "./file-menu.module.css";
import { pagedDeckName } from "./generated-files.ts";
import { pagedDecksOf } from "./slide-pages.ts";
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

/** Opens a new thread with a copy of the file. For a page of an HTML deck, all pages are copied. */
async function continueInNewThread(threadId: string, path: string): Promise<void> {
  const projectPath = findThread(threadId)?.projectPath;
  const deck = pagedDecksOf(getThreadState(threadId)?.messages ?? [], projectPath).find(({ slides }) =>
    slides.some(({ htmlPath }) => isSamePath(htmlPath, path)),
  );
  try {
    if (!deck) return await copySourceArtifact(threadId, path);
    toast(t.makingSlides());
    const pages = deck.slides.map(({ htmlPath }) => htmlPath);
    await copyPagedDeck(threadId, pagedDeckName(deck, projectPath), pages);
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.continueFailed() });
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
      hidden: () => isUpload || (!/\.pptx$/i.test(path) && slidePageNumber(path) === undefined),
      run: () => continueInNewThread(threadId, path),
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
      // Files in the person's own folder needn't be saved anywhere else.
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

/** The same menu as a context menu for a whole card. For an upload, `path` is its address. */
export function FileContextMenu({ threadId, path, children }: FileContextMenuProps) {
  return (
    <ContextMenu items={() => commandsFor(threadId, path)} className={styles.area}>
      {children}
    </ContextMenu>
  );
}
