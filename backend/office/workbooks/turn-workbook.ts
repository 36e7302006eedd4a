/** A turn's work in the workbook editor. */
import { readFile } from "node:fs/promises";
import { unlessMissing } from "../../../machine/index.ts";
import type { Thread } from "../../../shared/conversation/index.ts";
import { type Backend, logFailure } from "../../base/index.ts";
import { isOriginal, liesIn, recordMadeFile } from "../../files/index.ts";
import type { Reply } from "../../threads/index.ts";
import { type Editor, IMPORTED, type OpenDocument, TurnDocument } from "../turn-document.ts";
import {
  isUnreachable,
  isWorkbookClosed,
  isWorkbookClosing,
  WorkbookRefusal,
  type WorkbookServer,
} from "./workbook-server.ts";
import { WorkbookSession } from "./workbook-session.ts";

const WORKBOOKS: Editor = {
  kind: "xlsx",
  noun: "workbook",
  notices: {
    notSaved: "工作簿未能自动保存，请在编辑器中检查并保存。",
    lost: "工作簿在保存前已被关闭，未保存的修改没有保留。",
  },
  isClosed: isWorkbookClosed,
  isClosing: isWorkbookClosing,
  isGone: isUnreachable,
};

export class TurnWorkbook extends TurnDocument<WorkbookSession> {
  readonly #server: WorkbookServer | undefined;
  /** The workbook in a folder of the person's own that they let the agent change. */
  #allowedPath: string | undefined;

  constructor(backend: Backend, thread: Thread, reply: Reply) {
    super(backend, thread, reply, WORKBOOKS, backend.workbookServer?.usage);
    this.#server = backend.workbookServer;
  }

  /** Describes the open workbook to the model, together with the person's message. */
  get situation(): string {
    if (!this.document) return "";
    const { name, isTheirs } = this.document;
    const whose = isTheirs ? " It is a file of their own, which they save themselves." : "";
    return `[System] The workbook ${name} is open beside the conversation, and for you; it needs no open_xlsx.${whose}`;
  }

  /** Opens the workbook beside the thread, if there is one. Never fails. */
  async begin(): Promise<void> {
    if (!this.#server) return;
    try {
      await this.#join(this.#server);
    } catch (error) {
      if (!(error instanceof WorkbookRefusal)) logFailure("taking up a workbook", error);
    }
  }

  async open(path: string, isNew = false): Promise<void> {
    if (!this.#server) throw new Error("There is no workbook editor here");
    if (isNew) this.memory.forget(path);
    const isOpen = (await this.follow()) === path;
    // The previous workbook can only be saved with its own admission.
    if (!isOpen) await this.deliverEdits();
    this.#allowedPath = path;
    if (isOpen && this.document) {
      this.document.isTheirs = this.isTheirsAt(path);
      return;
    }
    await this.leave();
    const blank = isNew ? { path, content: await unlessMissing(readFile(path)) } : undefined;
    await this.#server.usage.begin(this.reply.invocationId, this.thread.id);
    await this.#server.open(this.thread, path);
    const document = await this.#join(this.#server);
    document.blank = blank;
    this.isLost = false;
  }

  protected override isTheirsAt(path: string): boolean {
    if (!liesIn(this.thread.projectPath, path)) return true;
    return path !== this.#allowedPath && isOriginal(this.backend, this.thread, path);
  }

  protected override async write({ session, path: before }: OpenDocument<WorkbookSession>): Promise<string> {
    const path = await session.save();
    if (before !== undefined && IMPORTED.test(before)) recordMadeFile(this.backend, this.thread, path);
    return path;
  }

  async #join(server: WorkbookServer): Promise<OpenDocument<WorkbookSession>> {
    const admission = await server.admit(this.thread, this.reply.invocationId);
    await server.usage.begin(this.reply.invocationId, this.thread.id);
    const session = await WorkbookSession.begin(server, admission, this.memory);
    const { path, title: name } = admission.workbook;
    return this.takeUp(session, { path, name, isTheirs: path === undefined || this.isTheirsAt(path) });
  }
}
