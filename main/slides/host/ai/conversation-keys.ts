/** The keys of conversations. A saved presentation is identified by its path, and an untitled one by its document. */
import { basename } from "node:path";
import { sha256 } from "../../../../machine/index.ts";
import { errorMessage } from "../../../../shared/index.ts";
import type { Editor, EditorFile } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { metricsOf } from "../state/lookups.ts";

export function conversationDocumentKey({ path, untitled }: EditorFile, documentId: string): string {
  const [scope, source] = untitled ? ["document", `document:${documentId}`] : ["path", path];
  return `${scope}:${sha256(Buffer.from(source))}`;
}

/**
 * Gives a conversation its new key after a save. This is queued at once, so that it is done before any request with the
 * new key. If it fails, the save is still valid.
 */
export function rebindConversationAfterSave(host: SlidesHost, editor: Editor, before: EditorFile): void {
  const documentId = metricsOf(host, editor)?.documentId;
  if (documentId === undefined) return;
  const keyOf = (file: EditorFile) => conversationDocumentKey(file, documentId);
  host.ai.conversations
    .rebind(keyOf(before), keyOf(editor.file), basename(editor.file.path))
    .catch((error) => logHost(`AI conversation rebind failed: ${errorMessage(error)}`, "WARN"));
}
