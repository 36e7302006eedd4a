/** The access of a turn to a workbook. */
import type { AgentToolDef, JsonObject } from "../../../ai-core/index.ts";
import { logFailure } from "../../base/index.ts";
import type { DocumentMemory } from "../document-memory.ts";
import { type McpConnection, NothingChanged, type ToolResult } from "../mcp-connection.ts";
import type { DocumentSession } from "../turn-document.ts";
import { type Admission, isWorkbookClosed, type WorkbookServer } from "./workbook-server.ts";

const WRITE = "propose_operations";
/** The difference of a file's modification time from the clock, which can be one tick of the system's. */
const TICK_MS = 20;

export class WorkbookSession implements DocumentSession {
  isEdited = false;
  editedAt = 0;
  isBeingClosed = false;
  readonly #server: WorkbookServer;
  readonly #admission: Admission;
  readonly #mcp: McpConnection;
  readonly #memory: DocumentMemory;
  /** The workbook's path. It changes when an import is saved, and when the person saves under another name. */
  #path: string | undefined;
  /** The agent knows the workbook, from this answer or an earlier one. */
  #isKnown = false;
  /** Resolves when what the agent knows has been stored. */
  #remembering: Promise<void> | undefined;

  private constructor(server: WorkbookServer, admission: Admission, mcp: McpConnection, memory: DocumentMemory) {
    this.#server = server;
    this.#admission = admission;
    this.#mcp = mcp;
    this.#memory = memory;
    this.#path = admission.workbook.path;
  }

  static async begin(server: WorkbookServer, admission: Admission, memory: DocumentMemory): Promise<WorkbookSession> {
    try {
      return new WorkbookSession(server, admission, await server.connect(admission), memory);
    } catch (error) {
      await server.release(admission);
      throw error;
    }
  }

  get tools(): readonly AgentToolDef[] {
    return this.#mcp.tools;
  }

  async path(): Promise<string | undefined> {
    try {
      this.#path = (await this.#server.describe(this.#admission)).path ?? this.#path;
    } catch (error) {
      if (isWorkbookClosed(error)) return undefined;
    }
    return this.#path;
  }

  noteAnswersRead(): void {
    this.#mcp.unread.noteRead();
  }

  async call({ name }: AgentToolDef, input: JsonObject, signal?: AbortSignal): Promise<ToolResult> {
    const isWrite = name === WRITE;
    if (isWrite) this.#mcp.unread.assertRead();
    if (!this.#isKnown) await this.#recall();
    if (isWrite) await this.#remembering;
    const begunAt = Date.now() - TICK_MS;
    const noteEdit = () => {
      if (isWrite) Object.assign(this, { isEdited: true, editedAt: begunAt });
    };
    try {
      // Writes can't be cancelled: no longer waiting wouldn't undo them.
      const result = await this.#mcp.call(name, input, isWrite ? undefined : signal);
      noteEdit();
      return result;
    } catch (error) {
      // A write that fails may have been applied in part.
      if (!isWorkbookClosed(error) && !(error instanceof NothingChanged)) noteEdit();
      throw error;
    } finally {
      // This is stored at once, since the answer may never end. Its changes must not be taken for the person's then.
      // The model needn't wait for it.
      if (isWrite) this.#remembering = this.#remember();
    }
  }

  async save(): Promise<string> {
    this.#path = await this.#server.save(this.#admission);
    this.isEdited = false;
    return this.#path;
  }

  async end(): Promise<void> {
    await this.#remembering;
    if (this.#isKnown) await this.#remember();
    await this.#mcp.close().catch((error) => logFailure("leaving a workbook", error));
    await this.#server.release(this.#admission);
  }

  /**
   * Restores what the thread's agents know from earlier answers. This never fails, nor does `#remember`: an answer is
   * worth more than the protection of the person's changes.
   */
  async #recall(): Promise<void> {
    this.#isKnown = true;
    try {
      const recalled = this.#path === undefined ? undefined : this.#memory.recall(this.#path);
      if (recalled) await this.#server.recall(this.#admission, recalled);
    } catch (error) {
      logFailure("recalling a workbook", error);
    }
  }

  /** Stores what the agent now knows of the workbook, for a later answer. */
  async #remember(): Promise<void> {
    const path = this.#path;
    try {
      const known = path === undefined ? undefined : await this.#server.remember(this.#admission);
      if (path !== undefined && known !== undefined) this.#memory.remember(path, known);
    } catch (error) {
      if (!isWorkbookClosed(error)) logFailure("remembering a workbook", error);
    }
  }
}
