/** An MCP session with one of the desktop's editors. */
import { z } from "zod";
import { type AgentImage, type AgentToolDef, asObject, type JsonObject } from "../../ai-core/index.ts";
import manifest from "../../package.json" with { type: "json" };
import { TELLS_CHANGES, UNCHANGED } from "../../shared/agent-tools/index.ts";

const CALL_TIMEOUT_MS = 5 * 60_000;
const UNREAD =
  "Nothing was done. The answer to an earlier call of this step tells of changes that you don't know yet: read that first, and then send this again if it still holds.";

/**
 * Refuses writes that would replace changes which the model hasn't read of yet. A model may make several calls in one
 * step, and reads their answers only after the last. The server counts changes as known once one of the answers reports
 * them, so a later write of the same step could replace them unseen.
 */
class UnreadChanges {
  #hasUnread = false;

  note(): void {
    this.#hasUnread = true;
  }

  /** Notes that the model has read the answers to its calls. */
  noteRead(): void {
    this.#hasUnread = false;
  }

  /** Throws if there are unread changes. Called before each write. */
  assertRead(): void {
    if (this.#hasUnread) throw new Error(UNREAD);
  }
}

const ContentSchema = z.array(
  z.object({ type: z.string(), text: z.string(), data: z.string(), mimeType: z.string() }).partial(),
);

/** A tool's answer to the model. */
export interface ToolResult {
  readonly output: string;
  readonly images: AgentImage[];
}

export interface McpConnection {
  readonly tools: readonly AgentToolDef[];
  readonly unread: UnreadChanges;
  /** Calls a tool. If the tool refuses, its message is thrown. */
  call(name: string, input: JsonObject, signal?: AbortSignal): Promise<ToolResult>;
  close(): Promise<void>;
}

/** The tool has refused the call, and nothing has changed. */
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
