/** An MCP session with one of the desktop's editors. */
import { z } from "zod";
import { type AgentImage, type AgentToolDef, asObject, type JsonObject } from "../../ai-core/index.ts";
import manifest from "../../package.json" with { type: "json" };
import { TELLS_CHANGES, UNCHANGED } from "../../shared/agent-tools/index.ts";

const CALL_TIMEOUT_MS = 5 * 60_000;
const UNREAD =
  "Nothing was done. The answer to an earlier call of this step tells what the person has changed: read that first, and then send this again if it still holds.";

/**
 * A model may make several calls in one step, and reads none of their answers before the last. What one of them tells of
 * the person's changes counts as known from then on, so a later write of that step would replace these unseen.
 */
class UnreadChanges {
  #isTold = false;

  note(): void {
    this.#isTold = true;
  }

  /** The model goes on from what its calls have answered. */
  noteRead(): void {
    this.#isTold = false;
  }

  /** Before each write. */
  assertRead(): void {
    if (this.#isTold) throw new Error(UNREAD);
  }
}

const ContentSchema = z.array(
  z.object({ type: z.string(), text: z.string(), data: z.string(), mimeType: z.string() }).partial(),
);

/** What a tool answers the model. */
export interface ToolResult {
  readonly output: string;
  readonly images: AgentImage[];
}

export interface McpConnection {
  readonly tools: readonly AgentToolDef[];
  readonly unread: UnreadChanges;
  /** A tool's refusal is thrown, in the tool's words. */
  call(name: string, input: JsonObject, signal?: AbortSignal): Promise<ToolResult>;
  close(): Promise<void>;
}

/** The tool refused the call, and did nothing. */
export class NothingChanged extends Error {}

export async function connectMcp(url: URL, headers: Readonly<Record<string, string>>): Promise<McpConnection> {
  const [{ Client }, { StreamableHTTPClientTransport }] = await Promise.all([
    import("@modelcontextprotocol/sdk/client/index.js"),
    import("@modelcontextprotocol/sdk/client/streamableHttp.js"),
  ]);
  const client = new Client({ name: "quorvel-backend", version: manifest.version });
  await client.connect(new StreamableHTTPClientTransport(url, { requestInit: { headers } }));
  const { tools } = await client.listTools().catch((error) => client.close().then(() => Promise.reject(error)));
  const unread = new UnreadChanges();
  return {
    unread,
    tools: tools.map(({ name, description = "", inputSchema }) => {
      const { $schema: _, ...schema } = asObject(JSON.parse(JSON.stringify(inputSchema)));
      return { name, description, inputSchema: schema };
    }),
    async call(name, input, signal) {
      const result = await client.callTool({ name, arguments: input }, undefined, { timeout: CALL_TIMEOUT_MS, signal });
      if (result._meta?.[TELLS_CHANGES] === true) unread.note();
      const content = ContentSchema.parse(result.content);
      const output = content.flatMap(({ text }) => text ?? []).join("\n");
      if (result.isError) throw result._meta?.[UNCHANGED] === true ? new NothingChanged(output) : new Error(output);
      return {
        output,
        images: content.flatMap(({ data, mimeType }) => (data && mimeType ? { base64: data, mime: mimeType } : [])),
      };
    },
    close: () => client.close(),
  };
}
