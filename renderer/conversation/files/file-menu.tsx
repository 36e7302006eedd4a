import { isOpenableDocument } from "../../../shared/conversation/index.ts";
import { folderOf } from "../../../shared/index.ts";
import { type Command, IconButton, Menu } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { copySourceArtifact } from "../slides/index.ts";
import { findThread } from "../threads/index.ts";
import { t } from "./texts.ts";

interface FileMenuProps {
  readonly threadId: string;
  readonly name: string;
  readonly path: string;
}

function commandsFor(threadId: string, path: string): Command<unknown>[] {
  const openLocal = (target: string) =>
    callBackend("openLocal", { body: { path: target, projectPath: findThread(threadId)?.projectPath } }).catch(
      (error) => reportErrorToast(error, { fallbackTitle: t.openFailed() }),
    );
  return [
    {
      id: "file.continue",
      label: t.continueInNewThread,
      icon: "newChat",
      hidden: () => !/\.pptx$/i.test(path),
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
    { id: "file.folder", label: t.openFolder, icon: "open", run: () => openLocal(folderOf(path)) },
  ];
}

export function FileMenu({ threadId, name, path }: FileMenuProps) {
  const trigger = <IconButton icon="more" size="sm" label={t.actions({ name })} />;
  return <Menu items={() => commandsFor(threadId, path)} align="end" trigger={trigger} />;
}
