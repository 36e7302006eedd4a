import { type DragEvent, useEffect, useState } from "react";
import { IconButton, SidePane } from "../../../ui-kit/index.ts";
import { closePane, reportFailure } from "../../editor/index.ts";
import { attachFiles } from "../attachments.ts";
import { loadChat, startNewChat } from "../run/chat.ts";
import { lookForOwnModel } from "../settings/own-model.ts";
import { openSettings } from "../settings/settings-dialog.tsx";
import { useAi } from "../store.ts";
import { Composer } from "./composer.tsx";
import { MessageList } from "./message-list.tsx";
import styles from "./panel.module.css";
import { ProjectsButton } from "./project-menu.tsx";
import { Queue } from "./queue.tsx";
import { t } from "./texts.ts";

export function AiPanel() {
  const canStartOver = useAi((state) => !state.busy && state.messages.length > 0);
  const [isDropping, setDropping] = useState(false);
  useEffect(() => {
    void loadChat();
    lookForOwnModel().catch(reportFailure);
  }, []);

  function dragOver(event: DragEvent) {
    if (!event.dataTransfer.types.includes("Files")) return;
    event.preventDefault();
    setDropping(true);
  }
  function drop(event: DragEvent) {
    setDropping(false);
    if (event.dataTransfer.files.length === 0) return;
    event.preventDefault();
    attachFiles([...event.dataTransfer.files]).catch(reportFailure);
  }

  const actions = (
    <>
      <IconButton
        icon="newChat"
        size="sm"
        label={t.newChat()}
        disabled={!canStartOver}
        onClick={() => startNewChat().catch(reportFailure)}
      />
      <ProjectsButton />
      <IconButton icon="settings" size="sm" label={t.settings()} onClick={openSettings} />
    </>
  );
  return (
    <SidePane title={t.title()} className={styles.pane} actions={actions} onClose={closePane}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button for attachments does the same by keyboard */}
      <div
        className={styles.body}
        data-ai-panel=""
        data-dropping={isDropping || undefined}
        onDragOver={dragOver}
        onDragLeave={() => setDropping(false)}
        onDrop={drop}
      >
        <MessageList />
        <Queue />
        <Composer />
      </div>
    </SidePane>
  );
}
