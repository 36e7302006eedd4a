/** One lease on one presentation. Its writes are gathered into a run, which the person undoes in one step. */
import { randomUUID } from "node:crypto";
import { setTimeout } from "node:timers/promises";
import { z } from "zod";
import { type AgentToolDef, asObject, asText, type JsonObject } from "../../../ai-core/index.ts";
import { LIVE_MCP_CAPABILITY_HEADER } from "../../../pptx-runtime/mcp/portable.ts";
import type { Thread } from "../../../shared/conversation/index.ts";
import { AsyncMutex, ended, errorMessage } from "../../../shared/index.ts";
import { type SurfaceHandle, surfaceHandle } from "../../../shared/surfaces/index.ts";
import type { ToolResult } from "../mcp-connection.ts";
import { connectMcp, type McpConnection } from "../mcp-connection.ts";
import { briefly, isComposer, isForModels, isSpecial } from "./deck-tools.ts";
import type { SlidesServer } from "./slides-server.ts";

const KEEP_ALIVE_MS = 60_000;
const RUN_TIMEOUT_MS = 30 * 60_000;
const ATTEMPTS = 4;
const SAVE_RETRY_MS = 250;

const ROLLED_BACK =
  "Your earlier edits of this answer were taken back, and this one was not made. Read the deck again.";

const GATHERED =
  "Nothing was undone: your edits up to here have become a single step, and undoing it would take back all of them. Change back just what you want undone.";

const EDITED_SINCE = "The person has edited the deck since you last looked at it. Read what you want to change again.";

/**
 * In the middle of a run only what would replace their words is refused, by the editor: whoever types without a pause
 * would stop the agent for good.
 */
const EDITING_TOO =
  "\n[System] The person is editing the deck too. What they have changed is theirs: read a page again before you change what is on it.";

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
/** Which presentation a model has seen, and as it was then. */
export type SeenDeck = Pick<DeckState, "documentId" | "stateId">;
const SavedSchema = z.object({ workingPath: z.string(), saveReceipt: z.string().optional() });

export class DeckSession {
  /** Something has been written since the last save. */
  isEdited = false;
  /** As the last tool told it to the model. */
  #seen: SeenDeck | undefined;
  #hasBegunRun = false;
  /** Known while it may be a template. */
  #documentId = "";
  /** The special tools that the model asked for. */
  readonly #shown = new Set<string>();
  readonly #mcp: McpConnection;
  readonly #templates: Map<string, JsonObject>;
  readonly #release: () => Promise<void>;
  /** The server refuses a second call of a lease while one runs. */
  readonly #calls = new AsyncMutex();
  readonly #keepAlive: NodeJS.Timeout;

  private constructor(
    mcp: McpConnection,
    { templates }: SlidesServer,
    seen: SeenDeck | undefined,
    renew: () => Promise<void>,
    release: () => Promise<void>,
  ) {
    this.#mcp = mcp;
    this.#templates = templates;
    this.#seen = seen;
    this.#release = release;
    // A model may think for longer than a lease lasts, and work for longer than a run may, which would be rolled back.
    const keepAlive = () => renew().then(() => this.commit(Date.now() + 3 * KEEP_ALIVE_MS));
    this.#keepAlive = setInterval(() => ended(keepAlive()), KEEP_ALIVE_MS).unref();
  }

  static async begin(server: SlidesServer, thread: Thread, surface?: SurfaceHandle): Promise<DeckSession> {
    const capability = await server.lease(thread, surface);
    const release = () => server.release(capability);
    try {
      const mcp = await connectMcp(server.mcpUrl, { [LIVE_MCP_CAPABILITY_HEADER]: capability });
      const seen = server.seenDecks.get(thread.id);
      const session = new DeckSession(mcp, server, seen, () => server.renew(capability), release);
      if (surface && server.templates.size > 0) await session.#recallTemplate();
      return session;
    } catch (error) {
      await release();
      throw error;
    }
  }

  get seen(): SeenDeck | undefined {
    return this.#seen;
  }

  get tools(): AgentToolDef[] {
    return briefly(this.#offered.filter((tool) => !this.#isHidden(tool)));
  }

  /** The names of those that `showTools` can add. */
  get hiddenTools(): string[] {
    return this.#offered.filter((tool) => this.#isHidden(tool)).map(({ name }) => name);
  }

  showTools(names: readonly string[]): void {
    for (const name of names) this.#shown.add(name);
  }

  /** Answers where the presentation is shown. */
  async open(request: JsonObject, signal: AbortSignal, composition?: JsonObject): Promise<SurfaceHandle | undefined> {
    const { output } = await this.#calls.run(() =>
      this.#mcp.call("open_pptx", { ...request, requestId: randomUUID() }, signal),
    );
    const { documentId, surface } = asObject(JSON.parse(output));
    this.#documentId = asText(documentId);
    if (composition) this.#templates.set(this.#documentId, composition);
    return surfaceHandle.safeParse(surface).data;
  }

  /** It can't be broken off: only when it has ended can the run be committed. */
  call(tool: AgentToolDef, asked: JsonObject): Promise<ToolResult> {
    const { name } = tool;
    const input = isComposer(tool) ? { ...asked, ...this.#composition } : asked;
    const { properties, required } = asObject(this.#offered.find((offered) => offered.name === name)?.inputSchema);
    const isWrite = "requestId" in asObject(properties);
    return this.#calls.run(async () => {
      if (name === "restore_ai_snapshot") await this.#commitRun();
      const isEditedSince = isWrite && name !== "restore_ai_snapshot" && (await this.#joinRun(name));
      const needsRevision = Array.isArray(required) && required.includes("expectedRevision");
      try {
        const result = await (needsRevision ? this.#callOnPresent(name, input) : this.#mcp.call(name, input));
        this.#seen = metaOf(result.output) ?? this.#seen;
        this.isEdited ||= isWrite;
        if (isComposer(tool)) this.#templates.delete(this.#documentId);
        return isEditedSince ? { ...result, output: result.output + EDITING_TOO } : result;
      } catch (error) {
        this.#seen = metaOf(errorMessage(error)) ?? this.#seen;
        // Some of its pages are there, to go on from.
        if (errorMessage(error).includes('"status":"incomplete"')) this.#templates.delete(this.#documentId);
        throw error;
      }
    });
  }

  /** Gives the presentation back to the person. With a time, only when the run would lapse before it. */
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

  /** A run that is still active is rolled back. */
  async end(): Promise<void> {
    clearInterval(this.#keepAlive);
    await ended(this.#mcp.close());
    await this.#release();
  }

  get #composition(): JsonObject | undefined {
    return this.#templates.get(this.#documentId);
  }

  /** An answer may have ended before it had composed the deck that it opened. What the person has edited is theirs. */
  async #recallTemplate(): Promise<void> {
    const { documentId, revision } = await this.#state();
    if (revision === 0) this.#documentId = documentId;
  }

  #isHidden(tool: AgentToolDef): boolean {
    return isSpecial(tool) && !this.#shown.has(tool.name);
  }

  get #offered(): readonly AgentToolDef[] {
    return this.#mcp.tools.filter(this.#composition ? isComposer : isForModels);
  }

  /** The person may edit at any moment. A call that this overtook has changed nothing. */
  async #callOnPresent(name: string, input: JsonObject): Promise<ToolResult> {
    for (let attempt = 1; ; attempt++) {
      const { revision } = await this.#state();
      try {
        return await this.#mcp.call(name, { ...input, expectedRevision: revision });
      } catch (error) {
        if (attempt === ATTEMPTS || !isStale(error)) throw error;
      }
    }
  }

  /** Once the run is committed, a person's edit or an autosave may come between, or the editor be slow to answer. */
  async #saveAsItStands(): Promise<ToolResult> {
    for (let attempt = 1; ; attempt++) {
      const { revision, aiRun } = await this.#state();
      if (aiRun.acknowledgementRequired) throw new Error("The edits were taken back before they could be saved");
      try {
        return await this.#mcp.call("save_pptx", { expectedRevision: revision });
      } catch (error) {
        if (attempt === ATTEMPTS) throw error;
        // The save has just taken over what the person was typing: at once, before they type on.
        if (!isStale(error)) await setTimeout(attempt * SAVE_RETRY_MS);
      }
    }
  }

  /** Answers whether the person has edited the deck in the middle of the run, since the model last looked. */
  async #joinRun(tool: string): Promise<boolean> {
    const state = await this.#state();
    const { revision, aiRun } = state;
    const isEditedSince = this.#seen?.documentId === state.documentId && this.#seen.stateId !== state.stateId;
    if (aiRun.status === "active") return isEditedSince;
    // Said once: whoever goes on regardless has been told.
    this.#seen = state;
    if (isEditedSince && !aiRun.acknowledgementRequired) throw new Error(EDITED_SINCE);
    if ((tool === "undo" || tool === "redo") && !aiRun.acknowledgementRequired) {
      // Without a run, they move the person's history, in which a whole answer is one step.
      if (this.#hasBegunRun) throw new Error(GATHERED);
      return false;
    }
    await this.#mcp.call("begin_ai_run", {
      expectedRevision: revision,
      timeoutMs: RUN_TIMEOUT_MS,
      acknowledgeRollback: true,
    });
    this.#hasBegunRun = true;
    if (aiRun.acknowledgementRequired) throw new Error(ROLLED_BACK);
    return false;
  }

  async #commitRun(lapsingBefore = Number.POSITIVE_INFINITY): Promise<void> {
    const {
      aiRun: { status, deadline = 0 },
    } = await this.#state();
    if (status === "active" && deadline < lapsingBefore) await this.#callOnPresent("commit_ai_run", {});
  }

  async #state(): Promise<DeckState> {
    const { output } = await this.#mcp.call("ping", {});
    const state = metaOf(output);
    if (!state) throw new Error("The slides editor did not tell the deck's state");
    return state;
  }
}

function isStale(error: unknown): boolean {
  return errorMessage(error).includes('"STALE_REVISION"');
}

function metaOf(output: string): DeckState | undefined {
  const meta = /<session-meta>(.*)<\/session-meta>/.exec(output)?.[1];
  return meta ? StateSchema.safeParse(JSON.parse(meta)).data : undefined;
}
