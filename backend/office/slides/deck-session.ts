/** One agent's lease on one presentation. Its writes are collected in a run, which the person can undo in one step. */
import { randomUUID } from "node:crypto";
import { setTimeout } from "node:timers/promises";
import { z } from "zod";
import { type AgentToolDef, asObject, asText, type JsonObject } from "../../../ai-core/index.ts";
import { LIVE_MCP_CAPABILITY_HEADER } from "../../../pptx-runtime/mcp/portable.ts";
import type { Thread } from "../../../shared/conversation/index.ts";
import { AsyncMutex, ended, errorMessage, isRecord } from "../../../shared/index.ts";
import { type SurfaceHandle, surfaceHandle } from "../../../shared/surfaces/index.ts";
import { logFailure } from "../../base/index.ts";
import type { DocumentMemory, Known } from "../document-memory.ts";
import { connectMcp, type McpConnection, type ToolResult } from "../mcp-connection.ts";
import type { DocumentSession } from "../turn-document.ts";
import { countsPages, isComposer, isForModels, isSpecial, withShortDescriptions } from "./deck-tools.ts";
import type { SlidesServer } from "./slides-server.ts";

const KEEP_ALIVE_MS = 60_000;
const RUN_TIMEOUT_MS = 30 * 60_000;
const ATTEMPTS = 4;
const SAVE_RETRY_MS = 250;

const ROLLED_BACK =
  "Your earlier edits of this answer were taken back, and this one was not made. Read the deck again.";

const GATHERED =
  "Nothing was undone: your edits up to here have become a single step, and undoing it would take back all of them. Change back just what you want undone. If you want that whole step undone, restore_ai_snapshot with the last id of list_ai_snapshots does it, but also drops what the person has edited since.";

const editedSince = (news?: string) =>
  `Nothing was done. The person has edited the deck since you last looked at it. ${news ? `${news} Keep what is theirs. ` : ""}Read what you want to change again, and then send this once more.`;

const pagesRenumbered = (news: string) =>
  `Nothing was done: this counts pages as they were before. ${news} Send it again with the page that you mean; slideIds stay the same.`;

/**
 * A notice that the person is editing, too. During a run the editor only refuses writes that would replace the person's
 * words: refusing all would stop the agent for as long as the person types.
 */
const EDITING_TOO =
  "The person is editing the deck too. What they have changed is theirs: read a page again before you change what is on it.";

const StateSchema = z.object({
  documentId: z.string(),
  revision: z.number(),
  stateId: z.string(),
  aiRun: z.object({
    status: z.string(),
    deadline: z.number().optional(),
    acknowledgementRequired: z.boolean().optional(),
  }),
});
type DeckState = z.infer<typeof StateSchema>;
const SavedSchema = z.object({ workingPath: z.string(), saveReceipt: z.string().optional() });

export class DeckSession implements DocumentSession {
  isEdited = false;
  editedAt = 0;
  isBeingClosed = false;
  /**
   * The state of the document that the last tool reported to the model. Without a `stateId`, it was reported in an
   * earlier answer, and the document has changed since.
   */
  #seen: { readonly documentId: string; readonly stateId?: string } | undefined;
  #hasLooked = false;
  #hasBegunRun = false;
  /** The model has been told of the person's edits, and no run has begun since. */
  #hasToldOfEdits = false;
  /**
   * What the agent knew before the run. It is stored as well, since the run may be undone if the program ends during
   * it.
   */
  #knownBeforeRun: Known | undefined;
  /** The person's changes to the pages. The model only reads of them when all calls of its step are answered. */
  #unreadNews: string | undefined;
  /** The document's id, which is only known while the document may be an empty template. */
  #documentId = "";
  /** The special tools that the model asked for. */
  readonly #shown = new Set<string>();
  readonly #mcp: McpConnection;
  readonly #server: SlidesServer;
  readonly #capability: string;
  readonly #memory: DocumentMemory;
  /** Runs calls one after another: the server refuses a second call of a lease while one is running. */
  readonly #calls = new AsyncMutex();
  readonly #keepAlive: NodeJS.Timeout;

  private constructor(mcp: McpConnection, server: SlidesServer, capability: string, memory: DocumentMemory) {
    this.#mcp = mcp;
    this.#server = server;
    this.#capability = capability;
    this.#memory = memory;
    // A model may think for longer than a lease lasts, and work for longer than a run may last before it is rolled
    // back.
    const keepAlive = () => server.renew(capability).then(() => this.commit(Date.now() + 3 * KEEP_ALIVE_MS));
    this.#keepAlive = setInterval(() => ended(keepAlive()), KEEP_ALIVE_MS).unref();
  }

  static async begin(
    server: SlidesServer,
    thread: Thread,
    memory: DocumentMemory,
    surface?: SurfaceHandle,
  ): Promise<DeckSession> {
    const capability = await server.lease(thread, surface);
    try {
      const mcp = await connectMcp(server.mcpUrl, { [LIVE_MCP_CAPABILITY_HEADER]: capability });
      const session = new DeckSession(mcp, server, capability, memory);
      if (surface) await session.#recall();
      if (surface && server.templates.size > 0) await session.#recallTemplate();
      return session;
    } catch (error) {
      await server.release(capability);
      throw error;
    }
  }

  get tools(): AgentToolDef[] {
    return withShortDescriptions(this.#offered.filter((tool) => !this.#isHidden(tool)));
  }

  /** The names of the tools that `showTools` can add. */
  get hiddenTools(): string[] {
    return this.#offered.filter((tool) => this.#isHidden(tool)).map(({ name }) => name);
  }

  showTools(names: readonly string[]): void {
    for (const name of names) this.#shown.add(name);
  }

  /** Opens a presentation, and returns its surface. Of a new one, nothing is known from before. */
  async open(
    request: JsonObject,
    isNew: boolean,
    signal: AbortSignal,
    composition?: JsonObject,
  ): Promise<SurfaceHandle | undefined> {
    const { output } = await this.#calls.run(() =>
      this.#mcp.call("open_pptx", { requestId: randomUUID(), ...request }, signal),
    );
    const { documentId, surface } = asObject(JSON.parse(output));
    this.#documentId = asText(documentId);
    if (composition) this.#server.templates.set(this.#documentId, composition);
    if (!isNew) await this.#recall();
    return surfaceHandle.safeParse(surface).data;
  }

  async path(): Promise<string | undefined> {
    return (await this.#server.remember(this.#capability).catch(() => undefined))?.path;
  }

  noteAnswersRead(): void {
    this.#unreadNews = undefined;
    this.#mcp.unread.noteRead();
  }

  /** Calls a tool. A call can't be cancelled: the run can only be committed when it has ended. */
  call(tool: AgentToolDef, asked: JsonObject): Promise<ToolResult> {
    const { name } = tool;
    const input = isComposer(tool) ? { ...asked, ...this.#composition } : asked;
    const { properties, required } = asObject(this.#offered.find((offered) => offered.name === name)?.inputSchema);
    const isWrite = "requestId" in asObject(properties);
    const isCounting = countsPages(asked);
    const begunAt = Date.now();
    return this.#calls.run(async () => {
      if (isCounting && this.#unreadNews) throw new Error(pagesRenumbered(this.#unreadNews));
      if (isWrite) this.#mcp.unread.assertRead();
      if (isWrite) await this.#server.takeOverTyping(this.#capability);
      if (name === "restore_ai_snapshot") await this.#commitRun();
      const isEditedSince = isWrite && name !== "restore_ai_snapshot" && (await this.#joinRun(name));
      const needsRevision =
        (Array.isArray(required) && required.includes("expectedRevision")) || (isWrite && isCounting);
      try {
        const result = await (needsRevision
          ? this.#callOnPresent(name, input, isCounting)
          : this.#mcp.call(name, input));
        this.#learn(result.output);
        if (isWrite) Object.assign(this, { isEdited: true, editedAt: begunAt });
        // This is stored at once, since the answer may never end. Its changes must not be taken for the person's then.
        if (isWrite) await this.#remember();
        if (isComposer(tool)) this.#server.templates.delete(this.#documentId);
        const news = await this.#pageNews();
        // The model has read another page than it meant to.
        if (news && isCounting && !isWrite) throw new Error(pagesRenumbered(news));
        const notes = [isEditedSince && EDITING_TOO, news].filter(Boolean).join(" ");
        return notes ? { ...result, output: `${result.output}\n[System] ${notes}` } : result;
      } catch (error) {
        this.#learn(errorMessage(error));
        if (isWrite) await this.#remember();
        // The deck has some of its pages now, and the model can go on from these.
        if (errorMessage(error).includes('"status":"incomplete"')) this.#server.templates.delete(this.#documentId);
        // The person's changes to the pages may be the reason for the failure.
        const news = await this.#pageNews();
        throw news ? new Error(`${errorMessage(error)}\n[System] ${news}`, { cause: error }) : error;
      }
    });
  }

  /**
   * Commits the run, and so gives the presentation back to the person. With a time, it does so only if the run would
   * expire before that.
   */
  commit(lapsingBefore?: number): Promise<void> {
    return this.#calls.run(() => this.#commitRun(lapsingBefore));
  }

  save(): Promise<z.infer<typeof SavedSchema>> {
    return this.#calls.run(async () => {
      await this.#commitRun();
      const { output } = await this.#saveAsItStands();
      this.isEdited = false;
      return SavedSchema.parse(JSON.parse(output));
    });
  }

  /** Ends the lease. A run that is still active is committed with that. */
  async end(): Promise<void> {
    clearInterval(this.#keepAlive);
    if (this.#hasLooked) await this.#remember();
    await ended(this.#mcp.close());
    await this.#server.release(this.#capability);
  }

  get #composition(): JsonObject | undefined {
    return this.#server.templates.get(this.#documentId);
  }

  /**
   * Recognises an empty template that an earlier answer opened without composing a deck from it. If the person has
   * edited it since, it is theirs.
   */
  async #recallTemplate(): Promise<void> {
    const { documentId, revision } = await this.#state();
    if (revision === 0) this.#documentId = documentId;
  }

  /**
   * Restores what the thread's agents know from earlier answers. This never fails, nor does `#remember`: an answer is
   * worth more than the protection of the person's changes.
   */
  async #recall(): Promise<void> {
    try {
      const { path } = await this.#server.remember(this.#capability);
      const recalled = path === undefined ? undefined : this.#memory.recall(path);
      if (!recalled) return;
      const { known, isCertain } = recalled;
      const memory = isRecord(known) ? known : { known };
      const isChanged = await this.#server.recall(this.#capability, { ...memory, isCertain });
      const { documentId, stateId } = await this.#state();
      this.#seen = isChanged ? { documentId } : { documentId, stateId };
    } catch (error) {
      logFailure("recalling a presentation", error);
    }
  }

  /** Stores what the agent now knows of the presentation, for a later answer. */
  async #remember(): Promise<Known | undefined> {
    try {
      const { path, known } = await this.#server.remember(this.#capability);
      const before = this.#knownBeforeRun !== undefined && { knownBeforeRun: this.#knownBeforeRun };
      if (path !== undefined) this.#memory.remember(path, { known, ...before });
      return known;
    } catch (error) {
      logFailure("remembering a presentation", error);
      return undefined;
    }
  }

  async #pageNews(): Promise<string | undefined> {
    const news = await this.#server.news(this.#capability, true).catch(() => undefined);
    if (!news) return undefined;
    this.#unreadNews = `The person has changed the deck's pages. ${news}`;
    return this.#unreadNews;
  }

  #learn(told: string): void {
    const state = metaOf(told);
    if (!state) return;
    this.#seen = state;
    this.#hasLooked = true;
  }

  #isHidden(tool: AgentToolDef): boolean {
    return isSpecial(tool) && !this.#shown.has(tool.name);
  }

  get #offered(): readonly AgentToolDef[] {
    return this.#mcp.tools.filter(this.#composition ? isComposer : isForModels);
  }

  /** Calls a tool on the present state, and retries if a person's edit came first. Such a call has changed nothing. */
  async #callOnPresent(name: string, input: JsonObject, isCounting = false): Promise<ToolResult> {
    for (let attempt = 1; ; attempt++) {
      const { revision } = await this.#state();
      const news = isCounting && (await this.#pageNews());
      if (news) throw new Error(pagesRenumbered(news));
      try {
        return await this.#mcp.call(name, { ...input, expectedRevision: revision });
      } catch (error) {
        if (attempt === ATTEMPTS || !isStale(error)) throw error;
      }
    }
  }

  /**
   * Saves the presentation in whatever state it is. After the run is committed, a person's edit or an autosave may come
   * first, or the editor may answer slowly.
   */
  async #saveAsItStands(): Promise<ToolResult> {
    for (let attempt = 1; ; attempt++) {
      const { revision, aiRun } = await this.#state();
      if (aiRun.acknowledgementRequired) throw new Error("The edits were taken back before they could be saved");
      try {
        return await this.#mcp.call("save_pptx", { expectedRevision: revision });
      } catch (error) {
        this.isBeingClosed ||= isClosing(error);
        if (attempt === ATTEMPTS) throw error;
        // The save has just committed what the person was typing. It is retried at once, before they type on.
        if (isStale(error)) continue;
        // The person may take minutes to decide.
        if (this.isBeingClosed) throw error;
        await setTimeout(attempt * SAVE_RETRY_MS);
      }
    }
  }

  /**
   * Adds a call to the run, and begins one if necessary. Returns whether the person has edited the deck during the run
   * since the model last looked.
   */
  async #joinRun(tool: string): Promise<boolean> {
    const state = await this.#state();
    const { aiRun } = state;
    const isEditedSince = this.#seen?.documentId === state.documentId && this.#seen.stateId !== state.stateId;
    if (aiRun.status === "active") return isEditedSince;
    this.#seen = state;
    // The model is told once. A person who types without a pause changes the deck with each call.
    if (isEditedSince && !aiRun.acknowledgementRequired && !this.#hasToldOfEdits) {
      this.#hasToldOfEdits = true;
      this.#mcp.unread.note();
      const pages = await this.#pageNews();
      const texts = await this.#server.news(this.#capability).catch(() => undefined);
      throw new Error(editedSince([pages, texts].filter(Boolean).join(" ")));
    }
    if ((tool === "undo" || tool === "redo") && !aiRun.acknowledgementRequired) {
      // Outside a run, undo and redo would go through the person's history, in which a whole answer is one step.
      if (this.#hasBegunRun) throw new Error(GATHERED);
      return false;
    }
    const known = await this.#remember();
    await this.#callOnPresent("begin_ai_run", { timeoutMs: RUN_TIMEOUT_MS, acknowledgeRollback: true });
    this.#hasBegunRun = true;
    this.#hasToldOfEdits = false;
    this.#knownBeforeRun = known;
    if (aiRun.acknowledgementRequired) throw new Error(ROLLED_BACK);
    return false;
  }

  async #commitRun(lapsingBefore = Number.POSITIVE_INFINITY): Promise<void> {
    const {
      aiRun: { status, deadline = 0 },
    } = await this.#state();
    if (status !== "active" || deadline >= lapsingBefore) return;
    await this.#callOnPresent("commit_ai_run", {});
    this.#knownBeforeRun = undefined;
  }

  async #state(): Promise<DeckState> {
    const { output } = await this.#mcp.call("ping", {});
    const state = metaOf(output);
    if (!state) throw new Error("The slides editor did not tell the deck's state");
    return state;
  }
}

export function isClosed(error: unknown): boolean {
  return /PPTX_DOCUMENT_CLOSED|NO_BOUND_PPT_SESSION/.test(errorMessage(error));
}

/**
 * Tells whether a call failed because the person is deciding about unsaved changes, at a close or a quit. Nobody else
 * can save the deck then.
 */
export function isClosing(error: unknown): boolean {
  return /DOCUMENT_NOT_ACCEPTING_WRITES|ACCESS_CLOSING|WORKSPACE_QUIESCING/.test(errorMessage(error));
}

/** Tells whether the editor has gone. A refusal of the editor has a code of its own. */
export function isGone(error: unknown, isBeingClosed: boolean): boolean {
  const message = errorMessage(error);
  if (/"code":\s*"\w+"/.test(message)) return false;
  return isBeingClosed || /cannot be reached|fetch failed|connection closed|terminated|HTTP 404/i.test(message);
}

function isStale(error: unknown): boolean {
  return errorMessage(error).includes('"STALE_REVISION"');
}

function metaOf(output: string): DeckState | undefined {
  const meta = /<session-meta>(.*)<\/session-meta>/.exec(output)?.[1];
  return meta ? StateSchema.safeParse(JSON.parse(meta)).data : undefined;
}
