/**
 * A turn's work on one document in an editor, from opening it until the person has it back. The person may save it
 * under another name meanwhile, or close it.
 */
import { readFile, stat } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import type { AgentToolDef, JsonObject } from "../../ai-core/index.ts";
import { removeQuietly, unlessMissing } from "../../machine/index.ts";
import type { Delivery, Thread } from "../../shared/conversation/index.ts";
import { deferred, errorMessage, fileNameOf } from "../../shared/index.ts";
import { type Backend, logFailure } from "../base/index.ts";
import type { Reply } from "../threads/index.ts";
import { DocumentMemory } from "./document-memory.ts";
import type { ToolResult } from "./mcp-connection.ts";
import { RenamedFiles } from "./renamed-files.ts";
import type { UsageReports } from "./usage-reports.ts";

const POLL_MS = 200;
const MAX_DECISION_MS = 10 * 60_000;
/**
 * Matches files that can only be imported. The file itself is kept, and the edits are saved as a workbook beside it, or
 * wherever the person chooses when they close it.
 */
export const IMPORTED = /\.(csv|xls)$/i;

/** A turn's access to a document, which its editor grants. */
export interface DocumentSession {
  readonly tools: readonly AgentToolDef[];
  /** The document has unsaved edits of this turn. */
  isEdited: boolean;
  /** When the last edit began. A file that was written later contains it. */
  readonly editedAt: number;
  /**
   * The person is closing the document or has closed it, and it must not be opened again by itself. Nobody else can
   * save it until they have decided.
   */
  isBeingClosed: boolean;
  /** The document's present path. Undefined once the person has closed it. */
  path(): Promise<string | undefined>;
  call(tool: AgentToolDef, input: JsonObject, signal?: AbortSignal): Promise<ToolResult>;
  /** Notes that the model has read the answers to its calls. */
  noteAnswersRead(): void;
  /** Gives the document back to the person, if the agent's edits lock it. */
  commit?(): Promise<void>;
  end(): Promise<void>;
}

/** The differences between the editors. */
export interface Editor {
  readonly kind: "pptx" | "xlsx";
  readonly noun: "presentation" | "workbook";
  /** The notices for the person. */
  readonly notices: { readonly notSaved: string; readonly lost: string };
  /** Tells whether a call failed because the person has closed the document, or is deciding about its changes. */
  isClosed(error: unknown): boolean;
  isClosing(error: unknown): boolean;
  /** Tells whether a call failed because the editor has gone. It may close during an answer. */
  isGone(error: unknown, isBeingClosed: boolean): boolean;
}

export interface OpenDocument<Session extends DocumentSession> {
  readonly session: Session;
  /** The path by which the agent knows the document. */
  path: string | undefined;
  name: string | undefined;
  /** All paths that the document has had. */
  readonly paths: Set<string>;
  /** The new file that this turn has created for the document, and its content at that time. */
  blank?: { readonly path: string; readonly content: Uint8Array | undefined } | undefined;
  /** The file is the person's own. The edits stay in the editor, where the person saves them. */
  isTheirs: boolean;
  /** The file has become the person's own in this answer, since they saved it in a place of theirs. */
  hasBecomeTheirs: boolean;
  isDelivered: boolean;
}

type Found = Partial<Pick<OpenDocument<DocumentSession>, "path" | "name" | "isTheirs">>;

export abstract class TurnDocument<Session extends DocumentSession> {
  protected readonly backend: Backend;
  protected readonly thread: Thread;
  protected readonly reply: Reply;
  protected readonly memory: DocumentMemory;
  protected document: OpenDocument<Session> | undefined;
  /** The person has closed the last document without saving the agent's edits. */
  isLost = false;
  readonly #editor: Editor;
  readonly #usage: UsageReports | undefined;
  readonly #renamed: RenamedFiles;
  #isOver = false;

  constructor(backend: Backend, thread: Thread, reply: Reply, editor: Editor, usage: UsageReports | undefined) {
    this.backend = backend;
    this.thread = thread;
    this.reply = reply;
    this.memory = new DocumentMemory(backend, thread, editor.kind);
    this.#editor = editor;
    this.#usage = usage;
    this.#renamed = new RenamedFiles(thread);
  }

  /** Tells whether a document belongs to the person once they have saved it at this path. */
  protected abstract isTheirsAt(path: string, document?: OpenDocument<Session>): boolean;

  /** Saves the document, and returns its path. */
  protected abstract write(document: OpenDocument<Session>): Promise<string>;

  get isAvailable(): boolean {
    return this.#usage !== undefined;
  }

  get tools(): readonly AgentToolDef[] {
    return this.document?.session.tools ?? [];
  }

  get fileName(): string | undefined {
    return this.document?.name;
  }

  protected get opened(): OpenDocument<Session> {
    if (!this.document) throw new Error(`No ${this.#editor.noun} is open`);
    return this.document;
  }

  /** Tells a model where a document is that has been renamed. */
  async whereabouts(path: string): Promise<string | undefined> {
    return this.#renamed.whereabouts(path, await this.follow());
  }

  /**
   * Runs the opening of another document. If that fails while this one stays open, the error tells the model, whose next
   * calls would otherwise change the wrong document.
   */
  async opening<Result>(open: () => Promise<Result>): Promise<Result> {
    try {
      return await open();
    } catch (error) {
      const path = await this.follow();
      const { document } = this;
      const isClosed = path === undefined && document?.path !== undefined;
      if (!document || isClosed) throw error;
      const { noun } = this.#editor;
      const named = path === undefined ? (document.name ?? `The ${noun} before it`) : this.#renamed.named(path);
      const stillOpen = `${named} is still open, and your calls to the ${noun}'s tools go there until another is open.`;
      throw new Error(`${errorMessage(error)}\n[System] ${stillOpen}`, { cause: error });
    }
  }

  /** The changes that the model has to read of before it goes on. */
  async news(): Promise<string | undefined> {
    await this.follow();
    return this.#renamed.takeNews();
  }

  noteAnswersRead(): void {
    this.document?.session.noteAnswersRead();
  }

  async call(tool: AgentToolDef, input: JsonObject, signal?: AbortSignal): Promise<ToolResult> {
    const document = this.opened;
    const { noun, kind, isClosed } = this.#editor;
    try {
      return await document.session.call(tool, input, signal);
    } catch (error) {
      if (!isClosed(error)) throw error;
      await this.deliverEdits();
      const closed = `The person has closed the ${noun}. Edits of yours that they didn't save with it are gone. If you still need it, open it again with open_${kind}, with createIfMissing if it was new, and read it first.`;
      throw new Error(closed, { cause: error });
    } finally {
      if (document.session.isEdited) this.reply.noteChange(document, document.name ?? `a ${noun}`);
    }
  }

  async save(): Promise<string> {
    const document = this.opened;
    await this.follow();
    if (document.isTheirs)
      throw new Error("It is the person's own file. Your edits are in the editor, where they save it");
    const { isEdited } = document.session;
    const path = await this.write(document);
    if (isEdited) this.reply.noteChange(document, fileNameOf(path));
    // The person has just saved the document to a place of their own, where they make all later saves.
    if (this.isTheirsAt(path, document)) await this.#goOnAt(document, path);
    Object.assign(document, { path, name: fileNameOf(path) });
    this.deliver(document, path);
    return path;
  }

  /** Saves the document and reports to the agent, which may not have noticed that all of its edits were refused. */
  async saveAsAsked(): Promise<string> {
    const { session } = this.opened;
    const path = await this.save();
    return session.editedAt > 0
      ? `Saved and delivered: ${path}`
      : `Delivered as it was, since no edit of yours has succeeded after you opened it: ${path}`;
  }

  /** Saves the edits and delivers the document. Returns the paths that it has had. */
  async deliverEdits(): Promise<string[]> {
    const { document } = this;
    if (!document) return [];
    const { session } = document;
    try {
      await this.follow();
      if (document.isTheirs) await session.commit?.();
      else if (session.isEdited) await this.save();
      if (document.hasBecomeTheirs && session.isEdited && document.path !== undefined)
        this.deliver(document, document.path);
    } catch (error) {
      if (!this.#editor.isClosed(error)) throw error;
      session.isBeingClosed = true;
      await this.#deliverClosed(document);
    }
    return document.isDelivered ? [...document.paths] : [];
  }

  /** Pauses while the turn waits for the person, who may want to edit meanwhile. */
  async pause(): Promise<void> {
    await this.document?.session.commit?.().catch((error) => logFailure(`giving back a ${this.#editor.noun}`, error));
  }

  /** Ends the work on the document. Unfinished work stays in the editor, and isn't delivered. Never fails. */
  async finish(isComplete: boolean, parting: AbortSignal): Promise<void> {
    this.#isOver = true;
    const { noun, notices } = this.#editor;
    const warn = (content: string) => this.reply.add({ type: "system_info", notice: { variant: "warning", content } });
    try {
      await (isComplete ? this.#deliverOnceDecided(parting) : this.pause());
      if (this.isLost) warn(notices.lost);
    } catch (error) {
      logFailure(`saving a ${noun}`, error);
      warn(notices.notSaved);
    }
    await unlessGone(this.document?.session, this.leave(), parting);
  }

  /** Takes over an opened document. If the turn has ended meanwhile, the document's session is ended, too. */
  protected async takeUp(session: Session, found: Found): Promise<OpenDocument<Session>> {
    const { path, name = path && fileNameOf(path), isTheirs = false } = found;
    const paths = new Set(path === undefined ? [] : [path]);
    const document = { session, path, name, paths, isTheirs, hasBecomeTheirs: false, isDelivered: false };
    this.document = document;
    if (!this.#isOver) return document;
    await this.leave();
    throw new Error("The turn has ended");
  }

  protected async leave(): Promise<void> {
    const { document } = this;
    this.document = undefined;
    await document?.session.end();
    await this.#usage?.end(this.reply.invocationId);
  }

  /** Follows the document to the path where the person has saved it, and returns that while the document is open. */
  protected async follow(): Promise<string | undefined> {
    const { document } = this;
    const path = await document?.session.path();
    if (document && path !== undefined) await this.#goOnAt(document, path);
    return path;
  }

  protected deliver(document: OpenDocument<Session>, path: string, more: Delivery["metadata"] = {}): void {
    if (!document.isDelivered || !document.paths.has(path)) {
      const metadata = { ...more, ...(document.session.isBeingClosed && { isQuiet: true }) };
      this.reply.add({ type: "send_file_ready", paths: [path], metadata });
    }
    document.paths.add(path);
    document.isDelivered = true;
  }

  /** The path where the person saved the document when they closed it, if they did. */
  protected async savedSinceEdit({ path, session }: OpenDocument<Session>): Promise<string | undefined> {
    const file = path === undefined ? undefined : await unlessMissing(stat(path));
    return file && file.mtimeMs >= session.editedAt ? path : undefined;
  }

  async #goOnAt(document: OpenDocument<Session>, path: string): Promise<void> {
    const before = document.path;
    if (before === path) return;
    const isTheirs = this.isTheirsAt(path, document);
    document.hasBecomeTheirs ||= isTheirs && !document.isTheirs;
    Object.assign(document, { path, name: fileNameOf(path), isTheirs, isDelivered: false });
    document.paths.add(path);
    if (before === undefined) return;
    this.#renamed.note(before, path, isTheirs);
    await removeBlank(document);
  }

  /**
   * Delivers the document once the person has decided about its changes, which they may be asked while the answer ends.
   * At a quit, the editor closes after the decision and then the program ends, which `parting` signals. A call may then
   * stay without an answer.
   */
  async #deliverOnceDecided(parting: AbortSignal): Promise<void> {
    const { document } = this;
    if (!document) return;
    const { session } = document;
    const { isClosing, isGone } = this.#editor;
    for (const latest = Date.now() + MAX_DECISION_MS; ; await sleep(POLL_MS)) {
      try {
        await unlessGone(session, this.deliverEdits(), parting);
        if (!session.isBeingClosed || !parting.aborted) return;
      } catch (error) {
        session.isBeingClosed ||= isClosing(error);
        const isUndecided = isClosing(error) && Date.now() < latest;
        if (isUndecided && !parting.aborted) continue;
        if (!isUndecided && !isGone(error, session.isBeingClosed)) throw error;
      }
      return this.#deliverClosed(document);
    }
  }

  /** Delivers a closed document. The person was asked whether to save it, unless the editor has crashed. */
  async #deliverClosed(document: OpenDocument<Session>): Promise<void> {
    const { session, path, isTheirs } = document;
    if (!session.isEdited) return;
    const hasCrashed = !session.isBeingClosed;
    Object.assign(session, { isEdited: false, isBeingClosed: true });
    if (isTheirs || (path !== undefined && IMPORTED.test(path))) return;
    const saved = await this.savedSinceEdit(document);
    this.isLost = saved === undefined;
    if (saved !== undefined) this.deliver(document, saved);
    // Unsaved work is offered after a crash at the next start, and refers to this file.
    else if (!hasCrashed) await removeBlank(document);
  }
}

/** Removes a new file that is still blank. Somebody who found it later would take it for the agent's work. */
async function removeBlank({ blank }: OpenDocument<DocumentSession>): Promise<void> {
  if (!blank?.content) return;
  if ((await unlessMissing(readFile(blank.path)))?.equals(blank.content)) await removeQuietly(blank.path);
}

/** Waits for `work`, unless the editor closes because the program ends. */
async function unlessGone(
  session: DocumentSession | undefined,
  work: Promise<unknown>,
  parting: AbortSignal,
): Promise<void> {
  if (!session?.isBeingClosed) return void (await work);
  const parted = deferred();
  parting.addEventListener("abort", () => parted.resolve(), { once: true });
  if (!parting.aborted) await Promise.race([work, parted.promise]);
}
