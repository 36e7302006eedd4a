/**
 * Stores the AI panel's conversations, one for each presentation, and the projects that group them. Turns are only ever
 * appended. A presentation is identified by a key, never by its path. Each error's message is its code.
 */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { sha256 } from "../../../../machine/index.ts";
import type {
  ChatBinding,
  ChatProject,
  StoredChatMessage,
  TimelineEntry,
} from "../../../../pptx-runtime/contract/index.ts";
import { AsyncMutex, clamp, isRecord } from "../../../../shared/index.ts";
import { displayName } from "../display-name.ts";
import { integerOr } from "../integer-or.ts";
import { appendTurn, type Chat, convertOlderForm, type NewMessage, readChat } from "./chat-file.ts";
import {
  type Binding,
  bindingsOf,
  DEFAULT_PROJECT_ID,
  describeProject,
  newProject,
  type ProjectIndex,
  readIndex,
  requireProject,
  writeIndex,
} from "./project-index.ts";
import { cutText, messageContent, requireIdentifier } from "./stored-message.ts";

export const UNTITLED_NAME = "Untitled presentation";

const KEY_PATTERN = /^(document|path):[\w:-]{1,256}$/;
const MAX_TURN_MESSAGES = 8;
const MAX_LISTED = 500;
const PREVIEW_LENGTH = 120;

/** Manages the conversations. Values of the type `unknown` come unchecked from a page. */
export class PptxConversationStore {
  readonly #folder: string;
  readonly #turn = new AsyncMutex();

  constructor(userDataPath: string) {
    this.#folder = join(userDataPath, "pptx-conversations");
  }

  /**
   * Finds or creates a presentation's conversation. A new chat keeps the conversation and its file, but hides the
   * earlier messages.
   */
  resolve(documentKey: string, name: string, { newChat = false } = {}): Promise<ChatBinding> {
    return this.#withIndex([documentKey], async (index) => {
      const known = index.bindings.get(documentKey);
      const binding: Binding = known ?? {
        projectId: DEFAULT_PROJECT_ID,
        conversationId: `chat:${randomUUID()}`,
        displayName: displayName(name, UNTITLED_NAME),
      };
      index.bindings.set(documentKey, binding);
      if (known && newChat) binding.activeAfterSeq = (await this.#chatOf(binding)).messages.at(-1)?.seq ?? -1;
      if (!known || newChat) await this.#save(index, binding.projectId);
      return { projectId: binding.projectId, chatId: binding.conversationId };
    });
  }

  rebind(oldKey: string, newKey: string, name: string): Promise<void> {
    return this.#withIndex([oldKey, newKey], async (index) => {
      const binding = index.bindings.get(oldKey);
      if (!binding || oldKey === newKey) return;
      index.bindings.delete(oldKey);
      index.bindings.set(newKey, { ...binding, displayName: displayName(name, UNTITLED_NAME) });
      await this.#save(index, binding.projectId);
    });
  }

  /**
   * Appends a turn, which is a record with `messages`, or a single message. A turn that is sent again is only stored
   * once.
   */
  append(documentKey: string, chatId: unknown, turn: Record<string, unknown>): Promise<void> {
    return this.#withIndex([documentKey], async (index) => {
      const binding = requireBinding(index, documentKey, chatId);
      const messages = newMessages(turn.messages ?? [turn]);
      const chat = await this.#chatToAppendTo(index, binding);
      const stored = new Set(chat.messages.map(({ messageId }) => messageId));
      const repeated = messages.filter(({ messageId }) => stored.has(messageId));
      if (repeated.length === messages.length) return;
      if (repeated.length > 0) throw new Error("CONVERSATION_MESSAGE_ID_CONFLICT");
      await appendTurn(chat, messages);
      await this.#save(index, binding.projectId);
    });
  }

  /** The latest messages, oldest first. */
  load(documentKey: string, chatId: unknown, limit?: unknown): Promise<StoredChatMessage[]> {
    return this.#withIndex([documentKey], async (index) => {
      const messages = await this.#visibleMessages(requireBinding(index, documentKey, chatId));
      return messages.slice(-clamp(integerOr(limit, 200), 1, MAX_LISTED));
    });
  }

  listProjects(): Promise<ChatProject[]> {
    return this.#withIndex([], (index) => index.projects.map((project) => describeProject(index, project)));
  }

  createProject(name: unknown): Promise<ChatProject> {
    return this.#withIndex([], async (index) => {
      const project = newProject(`project:${randomUUID()}`, projectName(name));
      index.projects.push(project);
      await this.#save(index, project.id);
      return describeProject(index, project);
    });
  }

  renameProject(projectId: unknown, name: unknown): Promise<void> {
    return this.#withProject(projectId, (index, id) => {
      if (id === DEFAULT_PROJECT_ID) throw new Error("PROJECT_NAME_INVALID");
      const cleaned = projectName(name);
      requireProject(index, id).name = cleaned;
      return this.#save(index, id);
    });
  }

  /** Deletes a project. Its presentations move to the default project, and no conversation is ever deleted. */
  deleteProject(projectId: unknown): Promise<void> {
    return this.#withProject(projectId, (index, id) => {
      if (id === DEFAULT_PROJECT_ID) throw new Error("PROJECT_DEFAULT_PROTECTED");
      const project = requireProject(index, id);
      index.projects = index.projects.filter((one) => one !== project);
      for (const [, binding] of bindingsOf(index, id)) binding.projectId = DEFAULT_PROJECT_ID;
      return this.#save(index, DEFAULT_PROJECT_ID);
    });
  }

  moveDocument(documentKey: string, projectId: unknown): Promise<void> {
    return this.#withProject(projectId, (index, id) => {
      const binding = index.bindings.get(requireKey(documentKey));
      if (!binding) throw new Error("PROJECT_NOT_FOUND");
      binding.projectId = requireProject(index, id).id;
      return this.#save(index, id);
    });
  }

  /** The latest messages of a project's presentations, newest first. */
  timeline(projectId: unknown, limit?: unknown): Promise<TimelineEntry[]> {
    return this.#withProject(projectId, async (index, id) => {
      const entries: TimelineEntry[] = [];
      for (const [documentRef, binding] of bindingsOf(index, id)) {
        const { displayName: fileName, conversationId } = binding;
        for (const { ts, role, text, seq } of await this.#visibleMessages(binding)) {
          entries.push({
            documentRef,
            fileName,
            conversationId,
            ts,
            role,
            preview: text.slice(0, PREVIEW_LENGTH),
            seq,
          });
        }
      }
      entries.sort((left, right) => (left.ts === right.ts ? right.seq - left.seq : left.ts < right.ts ? 1 : -1));
      return entries.slice(0, clamp(integerOr(limit, 20), 1, MAX_LISTED));
    });
  }

  #withIndex<Result>(keys: readonly string[], use: (index: ProjectIndex) => Result | Promise<Result>): Promise<Result> {
    return this.#turn.run(async () => {
      for (const key of keys) requireKey(key);
      return use(await readIndex(join(this.#folder, "index.json")));
    });
  }

  #withProject<Result>(id: unknown, use: (index: ProjectIndex, id: string) => Promise<Result>): Promise<Result> {
    return this.#withIndex([], (index) => use(index, requireIdentifier(id, "PROJECT_ID_INVALID")));
  }

  #save(index: ProjectIndex, activeProjectId: string): Promise<void> {
    const project = index.projects.find(({ id }) => id === activeProjectId);
    if (project) project.updatedAt = new Date().toISOString();
    return writeIndex(join(this.#folder, "index.json"), index);
  }

  #chatOf({ conversationId }: Binding): Promise<Chat> {
    return readChat(join(this.#folder, "chats", `${sha256(Buffer.from(conversationId))}.jsonl`));
  }

  async #visibleMessages(binding: Binding): Promise<StoredChatMessage[]> {
    return (await this.#chatOf(binding)).messages.filter(({ seq }) => seq > (binding.activeAfterSeq ?? -1));
  }

  /**
   * Returns the chat for a new turn. Repairing or converting a file changes the messages' numbers, so the number of the
   * last hidden message is updated, too.
   */
  async #chatToAppendTo(index: ProjectIndex, binding: Binding): Promise<Chat> {
    const chat = await this.#chatOf(binding);
    const { activeAfterSeq = -1 } = binding;
    if (activeAfterSeq >= 0) binding.activeAfterSeq = chat.messages.filter(({ seq }) => seq <= activeAfterSeq).length;
    if (!chat.isOlderForm) return chat;
    await convertOlderForm(chat);
    await this.#save(index, binding.projectId);
    return this.#chatOf(binding);
  }
}

function requireKey(documentKey: string): string {
  if (KEY_PATTERN.test(documentKey)) return documentKey;
  throw new Error("CONVERSATION_DOCUMENT_INVALID");
}

function requireBinding({ bindings }: ProjectIndex, documentKey: string, chatId: unknown): Binding {
  const binding = bindings.get(documentKey);
  if (binding?.conversationId === requireIdentifier(chatId, "CONVERSATION_ID_INVALID")) return binding;
  throw new Error("CONVERSATION_NOT_BOUND");
}

function projectName(value: unknown): string {
  const name = cutText(value, 120).trim();
  if (!name) throw new Error("PROJECT_NAME_INVALID");
  return name;
}

function newMessages(given: unknown): NewMessage[] {
  if (!Array.isArray(given) || given.length < 1 || given.length > MAX_TURN_MESSAGES || !given.every(isRecord)) {
    throw new Error("CONVERSATION_TURN_INVALID");
  }
  const ts = new Date().toISOString();
  const messages = given.map(({ messageId = `message:${randomUUID()}`, role, ...content }): NewMessage => {
    const id = requireIdentifier(messageId, "CONVERSATION_MESSAGE_ID_INVALID");
    if (role !== "user" && role !== "assistant") throw new Error("CONVERSATION_ROLE_INVALID");
    return { messageId: id, role, ts, ...messageContent(content) };
  });
  const ids = new Set(messages.map(({ messageId }) => messageId));
  if (ids.size < messages.length) throw new Error("CONVERSATION_MESSAGE_ID_DUPLICATE");
  return messages;
}
