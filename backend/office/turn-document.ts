/**
 * A turn's work on one document in an editor, from taking it up until the person has it back. The person may save it
 * under another name meanwhile, or close it.
 */
import { readFile, stat } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import type { AgentToolDef, JsonObject } from "../../ai-core/index.ts";
import { removeQuietly, unlessMissing } from "../../machine/index.ts";
import type { Delivery, Thread } from "../../shared/conversation/index.ts";
import { deferred, fileNameOf } from "../../shared/index.ts";
import { type Backend, logFailure } from "../base/index.ts";
import type { Reply } from "../threads/index.ts";
import { DocumentMemory } from "./document-memory.ts";
import type { ToolResult } from "./mcp-connection.ts";
import { RenamedFiles } from "./renamed-files.ts";
import type { UsageReports } from "./usage-reports.ts";

const POLL_MS = 200;
const LONGEST_DECISION_MS = 10 * 60_000;
/** Such a one is kept, and saved as a workbook beside it, or wherever the person chooses when they close it. */
export const IMPORTED = /\.(csv|xls)$/i;

/** What its editor grants the turn. */
export interface DocumentSession {
  readonly tools: readonly AgentToolDef[];
  /** Something has been written since the last save. */
  isEdited: boolean;
  /** When the last edit began. A file that is as new holds it. */
  readonly editedAt: number;
  /**
   * The person is closing it or has done so, and doesn't want to see it open again by itself. Nobody else can save it
   * until they have decided.
   */
  isBeingClosed: boolean;
  /** The file that it is in by now. Nothing once the person has closed it. */
  path(): Promise<string | undefined>;
  call(tool: AgentToolDef, input: JsonObject, signal?: AbortSignal): Promise<ToolResult>;
  /** The model goes on from what its calls have answered. */
  noteAnswersRead(): void;
  /** Gives the document back to the person, where the agent's edits keep it from them. */
  commit?(): Promise<void>;
  end(): Promise<void>;
}

/** What is particular to the editor of a kind of documents. */
export interface Editor {
  readonly kind: "pptx" | "xlsx";
  readonly noun: "presentation" | "workbook";
  /** For the person. */
  readonly notices: { readonly notSaved: string; readonly lost: string };
  /** Whether something failed because the person has closed the document, or is deciding what becomes of it. */
  isClosed(error: unknown): boolean;
  isClosing(error: unknown): boolean;
  /** An editor that closes may go in the middle of an answer. */
  isGone(error: unknown, isBeingClosed: boolean): boolean;
}

export interface OpenDocument<Session extends DocumentSession> {
  readonly session: Session;
  /** Where the agent believes it to be. */
  path: string | undefined;
  name: string | undefined;
  /** All that it has gone by. */
  readonly paths: Set<string>;
  /** The file that it began as, when this turn made it, and what that held. */
  blank?: { readonly path: string; readonly content: Uint8Array | undefined } | undefined;
  /** A file of the person's own: the edits stay in the editor for them to save. */
  isTheirs: boolean;
  /** The person has made it that in this answer, by saving it there. */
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
  /** The person has closed the last one without saving what the agent had done. */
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

  /** Whether it is the person's own once they have saved it there. */
  protected abstract isTheirsAt(path: string, document?: OpenDocument<Session>): boolean;

  /** Answers the path that was saved to. */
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

  /** For a model that asks for a document which has another name by now. */
  async whereabouts(path: string): Promise<string | undefined> {
    return this.#renamed.whereabouts(path, await this.follow());
  }

  /** What the model has to hear before it goes on. */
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
    // The person has just saved it to a place of their own, where later saves are theirs.
    if (this.isTheirsAt(path, document)) await this.#goOnAt(document, path);
    Object.assign(document, { path, name: fileNameOf(path) });
    this.deliver(document, path);
    return path;
  }

  /** Answers the paths that the delivered document goes by. */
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

  /** For a turn that waits for the person, who may want to edit meanwhile. */
  async pause(): Promise<void> {
    await this.document?.session.commit?.().catch((error) => logFailure(`giving back a ${this.#editor.noun}`, error));
  }

  /** Work that was broken off stays in the editor, and is not delivered. Never fails. */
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

  /** A turn may end while one of its tools still opens something. */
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

  /** To the file that the person has saved it to since. Answers that, while it is open. */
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

  /** Where the person has saved it when they closed it, if they did. */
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
   * An answer may end while the person is being asked what becomes of its document. At a quit the editor goes once they
   * have decided, and then the program ends: `parting`. A call may stay unanswered.
   */
  async #deliverOnceDecided(parting: AbortSignal): Promise<void> {
    const { document } = this;
    if (!document) return;
    const { session } = document;
    const { isClosing, isGone } = this.#editor;
    for (const latest = Date.now() + LONGEST_DECISION_MS; ; await sleep(POLL_MS)) {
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

  /** The person was asked whether to save it, unless the editor has crashed. */
  async #deliverClosed(document: OpenDocument<Session>): Promise<void> {
    const { session, path, isTheirs } = document;
    if (!session.isEdited) return;
    const hasCrashed = !session.isBeingClosed;
    Object.assign(session, { isEdited: false, isBeingClosed: true });
    if (isTheirs || (path !== undefined && IMPORTED.test(path))) return;
    const saved = await this.savedSinceEdit(document);
    this.isLost = saved === undefined;
    if (saved !== undefined) this.deliver(document, saved);
    // What a crash left unsaved is offered at the next start, and belongs to the file.
    else if (!hasCrashed) await removeBlank(document);
  }
}

/** Whoever came upon it later would take it for the work. */
async function removeBlank({ blank }: OpenDocument<DocumentSession>): Promise<void> {
  if (!blank?.content) return;
  if ((await unlessMissing(readFile(blank.path)))?.equals(blank.content)) await removeQuietly(blank.path);
}

/** Waits for `work`, but not for an editor that goes before the program does. */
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
