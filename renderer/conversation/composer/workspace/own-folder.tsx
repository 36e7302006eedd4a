import type { Thread } from "../../../../shared/conversation/index.ts";
import { fileNameOf } from "../../../../shared/index.ts";
import { Button, Icon } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { t } from "../texts.ts";
import toolbar from "../toolbar/toolbar.module.css";

/** Shows that a conversation works in one of the person's own folders. A click opens the folder. */
export function OwnFolder({ thread: { projectPath: path } }: { readonly thread: Thread }) {
  const name = fileNameOf(path);
  const open = () => callBackend("openLocal", { body: { path, projectPath: path } }).catch(reportErrorToast);
  return (
    <Button
      variant="ghost"
      className={toolbar.switcher}
      aria-label={t.chosenFolder({ name })}
      title={path}
      onClick={open}
    >
      <Icon name="folder" />
      <span className={toolbar.folderName}>{name}</span>
    </Button>
  );
}
