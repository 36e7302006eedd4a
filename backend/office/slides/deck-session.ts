/** One lease on one presentation. Its writes are gathered into a run, which the person undoes in one step. */
import { randomUUID } from "node:crypto";
import { setTimeout } from "node:timers/promises";
import { z } from "zod";
import { type AgentToolDef, asObject, type JsonObject } from "../../../ai-core/index.ts";
import { LIVE_MCP_CAPABILITY_HEADER } from "../../../pptx-runtime/mcp/portable.ts";
import type { Thread } from "../../../shared/conversation/index.ts";
import { AsyncMutex, ended, errorMessage } from "../../../shared/index.ts";
import { type SurfaceHandle, surfaceHandle } from "../../../shared/surfaces/index.ts";
import type { ToolResult } from "../mcp-connection.ts";
import { connectMcp, type McpConnection } from "../mcp-connection.ts";
import { briefly, isForModels, isSpecial } from "./deck-tools.ts";
import type { SlidesServer } from "./slides-server.ts";

const KEEP_ALIVE_MS = 60_000;
const RUN_TIMEOUT_MS = 30 * 60_000;
const SAVE_ATTEMPTS = 4;
const SAVE_RETRY_MS = 250;

const REFUSED_IN_A_RUN = new Set(["undo", "redo", "restore_ai_snapshot"]);

const ROLLED_BACK =
  "Your earlier edits of this answer were taken back, and this one was not made. Read the deck again.";

const EDITED_SINCE = "The person has edited the deck since you last looked at it. Read what you want to change again.";

const StateSchema = z.object({
  revision: z.number(),
  aiRun: z.object({
    status: z.string(),
    deadline: z.number().optional(),
    acknowledgementRequired: z.boolean().optional(),
  }),
});
const SavedSchema = z.object({ workingPath: z.string(), saveReceipt: z.string().optional() });

export class DeckSession {
  /** Something has been written since the last save. */
  isEdited = false;
  /** That of the last answer which the model has had. */
  #seenRevision: number | undefined;
  #showsSpecial = false;
  readonly #mcp: McpConnection;
  readonly #release: () => Promise<void>;
  /** The server refuses a second call of a lease while one runs. */
  readonly #calls = new AsyncMutex();
  readonly #keepAlive: NodeJS.Timeout;

  private constructor(mcp: McpConnection, renew: () => Promise<void>, release: () => Promise<void>) {
    this.#mcp = mcp;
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
      return new DeckSession(mcp, () => server.renew(capability), release);
    } catch (error) {
      await release();
      throw error;
    }
  }

  get tools(): AgentToolDef[] {
    return this.#offered.filter((tool) => this.#showsSpecial || !isSpecial(tool)).map(briefly);
  }

  /** The names of those that `showAllTools` adds. */
  get hiddenTools(): string[] {
    return this.#showsSpecial ? [] : this.#offered.filter(isSpecial).map(({ name }) => name);
  }

  showAllTools(): void {
    this.#showsSpecial = true;
  }

  /** Answers where the presentation is shown. */
  async open(request: JsonObject, signal: AbortSignal): Promise<SurfaceHandle | undefined> {
    const { output } = await this.#calls.run(() =>
      this.#mcp.call("open_pptx", { ...request, requestId: randomUUID() }, signal),
    );
    return surfaceHandle.safeParse(asObject(JSON.parse(output)).surface).data;
  }

  /** It can't be broken off: only when it has ended can the run be committed. */
  call({ name }: AgentToolDef, input: JsonObject): Promise<ToolResult> {
    const { properties, required } = asObject(this.#offered.find((tool) => tool.name === name)?.inputSchema);
    const isWrite = "requestId" in asObject(properties);
    return this.#calls.run(async () => {
      if (isWrite) await (REFUSED_IN_A_RUN.has(name) ? this.#commitRun() : this.#joinRun());
      const needsRevision = Array.isArray(required) && required.includes("expectedRevision");
      try {
        const said = needsRevision ? { ...input, expectedRevision: (await this.#state()).revision } : input;
        const result = await this.#mcp.call(name, said);
        this.#seenRevision = metaOf(result.output)?.revision ?? this.#seenRevision;
        this.isEdited ||= isWrite;
        return result;
      } catch (error) {
        this.#seenRevision = metaOf(errorMessage(error))?.revision ?? this.#seenRevision;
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

  get #offered(): readonly AgentToolDef[] {
    return this.#mcp.tools.filter(isForModels);
  }

  /** Once the run is committed, a person's edit or an autosave may come between, or the editor be slow to answer. */
  async #saveAsItStands(): Promise<ToolResult> {
    for (let attempt = 1; ; attempt++) {
      const { revision, aiRun } = await this.#state();
      if (aiRun.acknowledgementRequired) throw new Error("The edits were taken back before they could be saved");
      try {
        return await this.#mcp.call("save_pptx", { expectedRevision: revision });
      } catch (error) {
        if (attempt === SAVE_ATTEMPTS) throw error;
        await setTimeout(attempt * SAVE_RETRY_MS);
      }
    }
  }

  async #joinRun(): Promise<void> {
    const { revision, aiRun } = await this.#state();
    if (aiRun.status === "active") return;
    const isPlannedOnThis = revision === (this.#seenRevision ?? revision);
    // Said once: whoever goes on regardless has been told.
    this.#seenRevision = revision;
    if (!isPlannedOnThis && !aiRun.acknowledgementRequired) throw new Error(EDITED_SINCE);
    await this.#mcp.call("begin_ai_run", {
      expectedRevision: revision,
      timeoutMs: RUN_TIMEOUT_MS,
      acknowledgeRollback: true,
    });
    if (aiRun.acknowledgementRequired) throw new Error(ROLLED_BACK);
  }

  async #commitRun(lapsingBefore = Number.POSITIVE_INFINITY): Promise<void> {
    const {
      revision,
      aiRun: { status, deadline = 0 },
    } = await this.#state();
    if (status === "active" && deadline < lapsingBefore)
      await this.#mcp.call("commit_ai_run", { expectedRevision: revision });
  }

  async #state(): Promise<z.infer<typeof StateSchema>> {
    const { output } = await this.#mcp.call("ping", {});
    const state = metaOf(output);
    if (!state) throw new Error("The slides editor did not tell the deck's state");
    return state;
  }
}

function metaOf(output: string): z.infer<typeof StateSchema> | undefined {
  const meta = /<session-meta>(.*)<\/session-meta>/.exec(output)?.[1];
  return meta ? StateSchema.safeParse(JSON.parse(meta)).data : undefined;
}
