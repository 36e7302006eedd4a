import { type ClipboardEvent, type KeyboardEvent, useEffect, useRef } from "react";
import { Button, Checkbox, IconButton, isComposing, takeKeys } from "../../../ui-kit/index.ts";
import { canEditSlide, editor, reportFailure, selectedNodes, useEditor } from "../../editor/index.ts";
import { attachFiles, pickAttachments, removeAttachment } from "../attachments.ts";
import { queueDraft, sendDraft } from "../run/requests.ts";
import { stopRun } from "../run/runner.ts";
import { isSelected, selectedScope } from "../scope.ts";
import { useAi } from "../store.ts";
import { FileChip } from "./file-chip.tsx";
import styles from "./panel.module.css";
import { StyleMenu } from "./style-menu.tsx";
import { t } from "./texts.ts";

export function Composer() {
  const draft = useAi((state) => state.draft);
  const attachments = useAi((state) => state.attachments);
  const busy = useAi((state) => state.busy);
  const usesConversationModel = useAi((state) => state.usesConversationModel);
  const selectedCount = useEditor((state) => (canEditSlide(state) ? selectedNodes(state).length : 0));
  const limit = useAi((state) => state.limit);
  const isLimited = useEditor((state) => limit !== undefined && isSelected(limit, state));
  // Whoever selects these elements once more later has long forgotten the limit.
  useEffect(() => void (isLimited || useAi.setState({ limit: undefined })), [isLimited]);
  const isBlank = !draft.trim();
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => void takeKeys(field.current), []);
  // When an idea fills in the draft, the box takes the focus, so that Enter sends it.
  useEffect(() => void (isBlank || takeKeys(field.current)), [isBlank]);

  function send() {
    sendDraft().catch(reportFailure);
    field.current?.focus();
  }
  function enqueue() {
    queueDraft();
    field.current?.focus();
  }
  function keyDown(event: KeyboardEvent) {
    if (event.key !== "Enter" || event.shiftKey || isComposing(event.nativeEvent)) return;
    event.preventDefault();
    send();
  }
  function paste(event: ClipboardEvent) {
    // Office programs put a picture of copied text beside the text itself.
    const { files, types } = event.clipboardData;
    if (files.length === 0 || types.includes("text/plain")) return;
    event.preventDefault();
    attachFiles([...files]).catch(reportFailure);
  }

  return (
    <div className={styles.composer}>
      {selectedCount > 0 && (
        <Checkbox
          label={t.onlySelection({ count: selectedCount })}
          checked={isLimited}
          onChange={(checked) => useAi.setState({ limit: checked ? selectedScope(editor.getState()) : undefined })}
        />
      )}
      {attachments.length > 0 && (
        <div className={styles.actions}>
          {attachments.map((file) => (
            <FileChip key={file.path} name={file.name} onRemove={() => removeAttachment(file)} />
          ))}
        </div>
      )}
      <textarea
        ref={field}
        aria-label={t.request()}
        placeholder={t.placeholder()}
        className={styles.field}
        value={draft}
        onChange={(event) => useAi.setState({ draft: event.target.value })}
        onKeyDown={keyDown}
        onPaste={paste}
      />
      {usesConversationModel && <div className={styles.line}>{t.conversationModel()}</div>}
      <div className={styles.row}>
        <IconButton icon="attach" size="sm" label={t.attach()} onClick={() => pickAttachments().catch(reportFailure)} />
        <StyleMenu />
        <span className={styles.grow} />
        {selectedCount > 0 && (
          <Button variant="ghost" disabled={isBlank} onClick={enqueue}>
            {t.enqueue()}
          </Button>
        )}
        {busy ? (
          <Button icon="stop" onClick={stopRun}>
            {t.stop()}
          </Button>
        ) : (
          <Button variant="primary" disabled={isBlank} onClick={send}>
            {t.send()}
          </Button>
        )}
      </div>
    </div>
  );
}
