/** A turn's work in the workbook editor: which workbook it has, and what becomes of that when the turn ends. */
import { readFile, stat } from "node:fs/promises";
import type { AgentToolDef, JsonObject } from "../../../ai-core/index.ts";
import { removeQuietly, unlessMissing } from "../../../pptx-runtime/host-services/index.ts";
import type { Thread } from "../../../shared/conversation/index.ts";
import { fileNameOf } from "../../../shared/index.ts";
import { type Backend, logFailure } from "../../base/index.ts";
import { isOriginal, liesIn, noteMade } from "../../files/index.ts";
import type { Reply } from "../../threads/index.ts";
import { deliverOnceDecided, unlessGone } from "../closing.ts";
import { DocumentMemory } from "../document-memory.ts";
import type { ToolResult } from "../mcp-connection.ts";
import { type McpConnection, NothingChanged } from "../mcp-connection.ts";
import type { OpenDocument } from "../open-document.ts";
import { RenamedFiles } from "../renamed-files.ts";
import {
  type Admission,
  isUnreachable,
  isWorkbookClosed,
  isWorkbookClosing,
  WorkbookRefusal,
  type WorkbookServer,
} from "./workbook-server.ts";

interface OpenWorkbook {
  readonly admission: Admission;
  readonly mcp: McpConnection;
  title: string;
  /** An import has another once it was saved, and any that the person has saved under another name. */
  path: string | undefined;
  /** The paths that it went by before the person did that. */
  readonly earlierPaths: Set<string>;
  /** By that it became a file of their own, which they save themselves. */
  hasBecomeTheirs: boolean;
  isEdited: boolean;
  /** When the last edit began. */
  editedAt: number;
  isDelivered: boolean;
  /** The person is closing it or has done so, and doesn't want to see it open again by itself. */
  isBeingClosed: boolean;
  /** The agent has come to know it in this answer, or knows it again from an earlier one. */
  isKnown: boolean;
  /** What is known of it is being written down. */
  remembering?: Promise<void> | undefined;
}

const NOT_SAVED_NOTICE = "工作簿未能自动保存，请在编辑器中检查并保存。";
const LOST_NOTICE = "工作簿在保存前已被关闭，未保存的修改没有保留。";
const CLOSED =
  "The person has closed the workbook. Edits of yours that they didn't save with it are gone. If you still need it, open it again with open_xlsx, and read it first.";
const WRITE = "propose_operations";
/** A file's time may lag behind the clock by a tick of the system's. */
const TICK_MS = 20;

export class TurnWorkbook implements OpenDocument {
  readonly #backend: Backend;
  readonly #server: WorkbookServer | undefined;
  readonly #thread: Thread;
  readonly #reply: Reply;
  /** In a folder of the person's own: the workbook that they let the agent change. */
  #allowedPath: string | undefined;
  readonly #memory: DocumentMemory;
  readonly #renamed: RenamedFiles;
  #open: OpenWorkbook | undefined;
  /** The file that a new one began as, for as long as nobody has saved it. */
  #blank: { readonly path: string; readonly content: Uint8Array | undefined } | undefined;
  /** The person has closed the last one without saving what the agent had done. */
  isLost = false;
  #isOver = false;

  constructor(backend: Backend, thread: Thread, reply: Reply) {
    this.#backend = backend;
    this.#server = backend.workbookServer;
    this.#thread = thread;
    this.#reply = reply;
    this.#memory = new DocumentMemory(backend, thread, "xlsx");
    this.#renamed = new RenamedFiles(thread);
  }

  get isAvailable(): boolean {
    return this.#server !== undefined;
  }

  get tools(): readonly AgentToolDef[] {
    return this.#open?.mcp.tools ?? [];
  }

  get fileName(): string | undefined {
    return this.#open?.title;
  }

  /** For the model, with the person's message. */
  get situation(): string {
    const { title, path } = this.#open ?? {};
    if (title === undefined) return "";
    const whose = this.#isTheirs(path) ? " It is a file of their own, which they save themselves." : "";
    return `[System] The workbook ${title} is open beside the conversation, and for you; it needs no open_xlsx.${whose}`;
  }

  /** Takes up the workbook beside the thread, if there is one. Never fails. */
  async begin(): Promise<void> {
    if (!this.#server) return;
    try {
      await this.#takeUp(this.#server);
    } catch (error) {
      if (!(error instanceof WorkbookRefusal)) logFailure("taking up a workbook", error);
    }
  }

  async open(path: string, isNew = false): Promise<void> {
    if (!this.#server) throw new Error("There is no workbook editor here");
    if (isNew) this.#memory.forget(path);
    const isOpen = (await this.#follow()) && this.#open?.path === path;
    // The one before is saved by the leave that was given for it.
    if (!isOpen) await this.deliverEdits();
    this.#allowedPath = path;
    if (isOpen) return;
    await this.#leave();
    this.#blank = isNew ? { path, content: await unlessMissing(readFile(path)) } : undefined;
    await this.#server.usage.begin(this.#reply.invocationId, this.#thread.id);
    await this.#server.open(this.#thread, path);
    await this.#takeUp(this.#server);
    this.isLost = false;
  }

  /** For a model that asks for a workbook which has another name by now. */
  async whereabouts(path: string): Promise<string | undefined> {
    const isOpen = await this.#follow();
    return this.#renamed.whereabouts(path, isOpen ? this.#open?.path : undefined);
  }

  /** What the model has to hear before it goes on. */
  async news(): Promise<string | undefined> {
    await this.#follow();
    return this.#renamed.takeNews();
  }

  noteAnswersRead(): void {
    this.#open?.mcp.unread.noteRead();
  }

  async call({ name }: AgentToolDef, input: JsonObject, signal: AbortSignal): Promise<ToolResult> {
    const open = this.#openWorkbook;
    if (name === WRITE) open.mcp.unread.assertRead();
    if (!open.isKnown) await this.#recall(open);
    if (name === WRITE) await open.remembering;
    const begunAt = Date.now();
    const noteEdit = () => {
      if (name === WRITE) Object.assign(open, { isEdited: true, editedAt: begunAt });
    };
    try {
      // A write can't be taken back by not waiting for it.
      const result = await (name === WRITE ? open.mcp.call(name, input) : open.mcp.call(name, input, signal));
      noteEdit();
      return result;
    } catch (error) {
      if (isWorkbookClosed(error)) throw new Error(CLOSED, { cause: error });
      // One that fails may have been done in part.
      if (!(error instanceof NothingChanged)) noteEdit();
      throw error;
    } finally {
      if (open.isEdited) this.#reply.noteChange(open, open.title);
      // The answer may never end, and what it has done is no doing of the person's. The model needn't wait for it.
      if (name === WRITE) open.remembering = this.#remember(open);
    }
  }

  /** Answers the path that was saved to. */
  async save(): Promise<string> {
    const open = this.#openWorkbook;
    await this.#follow();
    if (this.#isTheirs(open.path))
      throw new Error("It is the person's own file. Your edits are in the editor, where they save it");
    const path = await this.#server?.save(open.admission);
    if (path === undefined) throw new Error("There is no workbook editor here");
    // An import was saved beside its file.
    if (open.path !== path) noteMade(this.#backend, this.#thread, path);
    if (open.isEdited) this.#reply.noteChange(open, fileNameOf(path));
    open.path = path;
    open.isEdited = false;
    this.#deliver(open, path);
    return path;
  }

  #deliver(open: OpenWorkbook, path: string): void {
    const quietly = open.isBeingClosed ? { metadata: { isQuiet: true } } : {};
    if (!open.isDelivered) this.#reply.add({ type: "send_file_ready", paths: [path], ...quietly });
    open.isDelivered = true;
  }

  /** Answers the files that the delivered workbook stands for: its own, those that it was, and the one that it was imported from. */
  async deliverEdits(): Promise<string[]> {
    const open = this.#open;
    if (!open) return [];
    await this.#follow();
    if (open.isEdited && !this.#isTheirs(open.path))
      await this.save().catch((error) => {
        if (!isWorkbookClosed(error)) throw error;
        return this.#deliverClosed(open);
      });
    else if (open.isEdited && open.hasBecomeTheirs && open.path !== undefined) this.#deliver(open, open.path);
    const paths = [open.path, open.admission.workbook.path, ...open.earlierPaths];
    return open.isDelivered ? paths.filter((path) => path !== undefined) : [];
  }

  /** Work that was broken off stays in the editor, and is not delivered. Never fails. */
  async finish(isComplete: boolean, parting: AbortSignal): Promise<void> {
    this.#isOver = true;
    try {
      if (isComplete) await this.#deliverLast(parting);
      if (this.isLost) this.#reply.add({ type: "system_info", notice: { variant: "warning", content: LOST_NOTICE } });
    } catch (error) {
      logFailure("saving a workbook", error);
      this.#reply.add({ type: "system_info", notice: { variant: "warning", content: NOT_SAVED_NOTICE } });
    }
    await unlessGone(this.#open, this.#leave(), parting);
  }

  async #deliverLast(parting: AbortSignal): Promise<void> {
    const open = this.#open;
    if (!open) return;
    const delivery = {
      deliver: () => this.deliverEdits(),
      isClosing: isWorkbookClosing,
      isGone: isUnreachable,
      deliverClosed: () => this.#deliverClosed(open),
    };
    await deliverOnceDecided(open, delivery, parting);
  }

  /** The person was asked whether to save it, an import under a name of their choice. */
  async #deliverClosed(open: OpenWorkbook): Promise<void> {
    open.isEdited = false;
    open.isBeingClosed = true;
    if (open.path === undefined || !/\.xls[xm]$/i.test(open.path)) return;
    const saved = await unlessMissing(stat(open.path));
    this.isLost = !saved || saved.mtimeMs < open.editedAt - TICK_MS;
    if (!this.isLost) this.#deliver(open, open.path);
  }

  /** To the file that the person has saved it to since. Answers whether it is still open. */
  async #follow(): Promise<boolean> {
    const open = this.#open;
    if (!open || !this.#server) return false;
    try {
      const { title, path } = await this.#server.describe(open.admission);
      const before = open.path;
      if (path === undefined || path === open.path) return true;
      const wasTheirs = this.#isTheirs(before);
      Object.assign(open, { title, path, isDelivered: false });
      open.hasBecomeTheirs ||= !wasTheirs && this.#isTheirs(path);
      if (before === undefined) return true;
      open.earlierPaths.add(before);
      this.#renamed.note(before, path, this.#isTheirs(path));
      await this.#removeBlank(before);
      return true;
    } catch (error) {
      return !isWorkbookClosed(error);
    }
  }

  /** Whoever came upon it later would take it for the work. */
  async #removeBlank(path: string): Promise<void> {
    const blank = this.#blank;
    if (blank?.path !== path || !blank.content) return;
    this.#blank = undefined;
    if ((await unlessMissing(readFile(path)))?.equals(blank.content)) await removeQuietly(path);
  }

  get #openWorkbook(): OpenWorkbook {
    if (!this.#open) throw new Error("No workbook is open");
    return this.#open;
  }

  #isTheirs(path: string | undefined): boolean {
    if (path === undefined || !liesIn(this.#thread.projectPath, path)) return true;
    return path !== this.#allowedPath && isOriginal(this.#backend, this.#thread, path);
  }

  async #takeUp(server: WorkbookServer): Promise<void> {
    const admission = await server.admit(this.#thread, this.#reply.invocationId);
    await server.usage.begin(this.#reply.invocationId, this.#thread.id);
    const mcp = await server.connect(admission);
    this.#open = {
      admission,
      mcp,
      ...{ title: admission.workbook.title, path: admission.workbook.path },
      earlierPaths: new Set(),
      hasBecomeTheirs: false,
      isEdited: false,
      editedAt: 0,
      isDelivered: false,
      isBeingClosed: false,
      isKnown: false,
    };
    if (!this.#isOver) return;
    await this.#leave();
    throw new Error("The turn has ended");
  }

  /** Neither this nor what follows fails: an answer is worth more than its protection from slips. */
  async #recall(open: OpenWorkbook): Promise<void> {
    open.isKnown = true;
    try {
      const recalled = open.path === undefined ? undefined : this.#memory.recall(open.path);
      if (recalled) await this.#server?.recall(open.admission, recalled);
    } catch (error) {
      logFailure("recalling a workbook", error);
    }
  }

  /** What is known of the workbook now, for a later answer. */
  async #remember({ admission, path }: OpenWorkbook): Promise<void> {
    try {
      const known = path === undefined ? undefined : await this.#server?.remember(admission);
      if (path !== undefined && known !== undefined) this.#memory.remember(path, known);
    } catch (error) {
      if (!isWorkbookClosed(error)) logFailure("remembering a workbook", error);
    }
  }

  async #leave(): Promise<void> {
    const open = this.#open;
    this.#open = undefined;
    await open?.remembering;
    if (open?.isKnown) await this.#remember(open);
    await open?.mcp.close().catch((error) => logFailure("leaving a workbook", error));
    if (open) await this.#server?.release(open.admission);
    await this.#server?.usage.end(this.#reply.invocationId);
  }
}
