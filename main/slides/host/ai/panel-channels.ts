/**
 * Handles the AI panel's requests about attachments and conversations. The page never names a path or a document: both
 * are taken from its editor.
 */
import type { Unsubscribe } from "@quorvel/desktop";
import {
  PPTX_ATTACHMENT_CHANNELS as ATTACHMENT,
  PPTX_PROJECT_CHANNELS as PROJECT,
} from "../../../../pptx-runtime/contract/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import { UNTITLED_NAME } from "../../ai/index.ts";
import { type RouterEvent, toRouterEvent } from "../../ipc/index.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { requireEditor } from "../state/lookups.ts";
import { conversationDocumentKey } from "./conversation-keys.ts";

type Handlers<Context> = Record<string, (context: Context, ...args: unknown[]) => unknown>;

export function registerPanelChannels(host: SlidesHost): Unsubscribe {
  const serve = <Context>(handlers: Handlers<Context>, contextFor: (host: SlidesHost, event: RouterEvent) => Context) =>
    Object.entries(handlers).map(([channel, handle]) =>
      host.options.app.messages.handle(channel, (sender, ...args) =>
        handle(contextFor(host, toRouterEvent(sender)), ...args),
      ),
    );
  const registrations = [
    ...serve(attachmentHandlers(host), attachmentOwnerFor),
    ...serve(projectHandlers(host), conversationContextFor),
  ];
  return () => {
    for (const unregister of registrations) unregister();
  };
}

function attachmentHandlers({ ai: { attachments }, dialogs }: SlidesHost): Handlers<Editor> {
  return {
    async [ATTACHMENT.pick]({ id, window }) {
      const paths = await dialogs.showOpenDialog({ title: "Add attachments", choose: "files" }, window);
      return paths.length === 0 ? null : attachments.addPickedPaths(id, paths);
    },
    [ATTACHMENT.registerDrop]({ id }, payload) {
      const { token, path } = required(payload, "ATTACHMENT_DROP_REGISTRATION_INVALID");
      return attachments.registerDrop(id, token, path);
    },
    [ATTACHMENT.addDropped]: ({ id }, tokens) => attachments.addDropTokens(id, tokens),
    [ATTACHMENT.addPastedImage]: ({ id }, bytes, extension) => attachments.addPastedImage(id, bytes, extension),
    [ATTACHMENT.readText]: ({ id }, handle, offset, maxChars) => attachments.readText(id, handle, offset, maxChars),
    [ATTACHMENT.readImage]: ({ id }, handle) => attachments.readImage(id, handle),
  };
}

function projectHandlers({ ai: { conversations: store } }: SlidesHost): Handlers<{ key: string; name: string }> {
  return {
    [PROJECT.resolveChat]: ({ key, name }, payload) =>
      store.resolve(key, name, { newChat: optional(payload).newChat === true }),
    [PROJECT.rebindChat]: ({ key, name }) => store.resolve(key, name),
    [PROJECT.appendChat]({ key }, payload) {
      const { chatId, ...turn } = required(payload, "CONVERSATION_APPEND_INVALID");
      return store.append(key, chatId, turn);
    },
    [PROJECT.loadChat]({ key }, payload) {
      const { chatId, limit } = required(payload, "CONVERSATION_LOAD_INVALID");
      return store.load(key, chatId, limit);
    },
    [PROJECT.list]: () => store.listProjects(),
    [PROJECT.create]: (_, payload) => store.createProject(optional(payload).name),
    [PROJECT.rename](_, payload) {
      const { id, name } = required(payload, "PROJECT_RENAME_INVALID");
      return store.renameProject(id, name);
    },
    [PROJECT.delete]: (_, payload) => store.deleteProject(optional(payload).id),
    [PROJECT.moveFile]: ({ key }, payload) => store.moveDocument(key, optional(payload).projectId),
    [PROJECT.timeline](_, payload) {
      const { projectId, limit } = required(payload, "PROJECT_TIMELINE_INVALID");
      return store.timeline(projectId, limit);
    },
  };
}

function attachmentOwnerFor(host: SlidesHost, event: RouterEvent): Editor {
  requireEditingAccess(host, event, "ATTACHMENT_AUDIENCE_FORBIDDEN");
  return requireEditor(host, event.webContentsId);
}

function conversationContextFor(host: SlidesHost, event: RouterEvent) {
  const access = requireEditingAccess(host, event, "PROJECT_AUDIENCE_FORBIDDEN");
  const file = host.editors.get(event.webContentsId)?.file;
  if (!file) throw new Error("PROJECT_CONTEXT_UNAVAILABLE");
  const key = conversationDocumentKey(file, host.workspace.documentMetrics(access).documentId);
  return { key, name: file.untitled ? UNTITLED_NAME : file.path };
}

function requireEditingAccess({ registry }: SlidesHost, event: RouterEvent, forAudience: string): string {
  const entry = registry.validateSender(event);
  if (entry.role === "audience") throw new Error(forAudience);
  return registry.requireAccess(entry);
}

function required(payload: unknown, code: string): Record<string, unknown> {
  if (isRecord(payload)) return payload;
  throw new Error(code);
}

function optional(payload: unknown): Record<string, unknown> {
  return isRecord(payload) ? payload : {};
}
