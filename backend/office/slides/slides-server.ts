/** Calls the control routes of the slides editor's agent server, which runs in the desktop's main process. */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { JsonObject } from "../../../ai-core/index.ts";
import { LIVE_MCP_CAPABILITY_HEADER, LIVE_MCP_PROCESS_TOKEN_HEADER } from "../../../pptx-runtime/mcp/portable.ts";
import type { Thread } from "../../../shared/conversation/index.ts";
import { ended } from "../../../shared/index.ts";
import { type SurfaceHandle, surfaceHandle } from "../../../shared/surfaces/index.ts";
import type { EditorServerSettings } from "../../base/index.ts";
import { knownSchema } from "../document-memory.ts";
import { UsageReports } from "../usage-reports.ts";

const REQUEST_TIMEOUT_MS = 30_000;

const RememberedSchema = z.object({ path: z.string().optional(), known: knownSchema });
const RefusalSchema = z.object({ error: z.object({ message: z.string(), currentSurface: surfaceHandle.optional() }) });

declare module "../../base/state.ts" {
  interface Backend {
    readonly slidesServer: SlidesServer | undefined;
  }
}

export class SlidesRefusal extends Error {
  /** The present handle of the requested surface, if it was rebuilt since. */
  readonly currentSurface: SurfaceHandle | undefined;

  constructor({ message, currentSurface }: z.infer<typeof RefusalSchema>["error"]) {
    super(message);
    this.currentSurface = currentSurface;
  }
}

export class SlidesServer {
  readonly mcpUrl: URL;
  /** Reports which surfaces turns use. A turn's use is reported before its first lease. */
  readonly usage: UsageReports;
  /** The decks that only have a template's pages so far, by document id, with the data for compose_deck. */
  readonly templates = new Map<string, JsonObject>();
  readonly #processToken: string;

  constructor({ url, processToken }: EditorServerSettings) {
    this.mcpUrl = new URL("/mcp", url);
    this.#processToken = processToken;
    // The report tells the server about a new backend. It then ends the leases of the previous one, which would prevent
    // the person from editing.
    this.usage = new UsageReports((usage) =>
      this.#post("/task-usage", usage).catch((error) => {
        // A desktop that shows presentations in windows of their own has no surfaces to protect.
        if (!(error instanceof SlidesRefusal)) throw error;
      }),
    );
  }

  /** Takes a lease, and returns its capability. With a surface, the lease is bound to the presentation there. */
  async lease(thread: Thread, surface: SurfaceHandle | undefined): Promise<string> {
    const request = {
      allowOpen: true,
      clientId: randomUUID(),
      threadId: thread.id,
      workspaceRoot: thread.projectPath,
      surface,
    };
    return z.object({ capability: z.string() }).parse(await this.#post("/bootstrap", request)).capability;
  }

  /** Renews a lease. Like `release`, this never fails: a lease that isn't renewed expires. */
  renew(capability: string): Promise<void> {
    return ended(this.#post("/renew", {}, capability));
  }

  release(capability: string): Promise<void> {
    return ended(this.#post("/release", {}, capability));
  }

  /** Reads what the lease's agent knows, and of which file. */
  async remember(capability: string): Promise<z.infer<typeof RememberedSchema>> {
    return RememberedSchema.parse(await this.#post("/remember", {}, capability));
  }

  /** Restores what an agent knew. Returns whether the presentation has changed since. */
  async recall(capability: string, recalled: object): Promise<boolean> {
    return z.object({ isChanged: z.boolean() }).parse(await this.#post("/recall", recalled, capability)).isChanged;
  }

  /**
   * Reads what the person has done since the agent last looked: to the pages, or also to their texts. Each change is
   * reported once.
   */
  async news(capability: string, isAboutPages = false): Promise<string | undefined> {
    const answer = await this.#post("/news", { isAboutPages }, capability);
    return z.object({ news: z.string().optional() }).parse(answer).news;
  }

  /** Commits what the person is typing. Never fails: in an editor that doesn't answer, nobody can type. */
  takeOverTyping(capability: string): Promise<void> {
    return ended(this.#post("/take-over-typing", {}, capability));
  }

  async #post(route: string, body: object, capability?: string): Promise<unknown> {
    const response = await fetch(new URL(route, this.mcpUrl), {
      method: "POST",
      headers: capability
        ? { [LIVE_MCP_CAPABILITY_HEADER]: capability }
        : { [LIVE_MCP_PROCESS_TOKEN_HEADER]: this.#processToken },
      body: JSON.stringify(body),
      redirect: "error",
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    }).catch((cause) => Promise.reject(new Error("The slides editor cannot be reached", { cause })));
    const answer: unknown = await response.json();
    if (!response.ok) throw new SlidesRefusal(RefusalSchema.parse(answer).error);
    return answer;
  }
}
