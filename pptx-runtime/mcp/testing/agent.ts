/**
 * An agent for tests, which uses the protocol's own client. It doesn't load Vitest, since benchmarks and tests of the
 * whole program need it as well.
 */
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { CallToolResultSchema } from "@modelcontextprotocol/sdk/types.js";
import { parsedJson } from "../../../shared/index.ts";
import { LIVE_MCP_CAPABILITY_HEADER } from "../portable.ts";

/** Any JSON from the server. A test that expects something else fails. */
type Wire = ReturnType<typeof JSON.parse>;

export interface ToolAnswer {
  readonly isError: boolean;
  /** The text without the session-meta block. */
  readonly text: string;
  /** The text as parsed JSON, if it is JSON. */
  readonly json: Wire;
  readonly meta: Wire;
  readonly png: Buffer | undefined;
}

export type Agent = Awaited<ReturnType<typeof connectAgent>>;

export async function connectAgent(url: string, capability?: string) {
  const headers: Record<string, string> = capability ? { [LIVE_MCP_CAPABILITY_HEADER]: capability } : {};
  const transport = new StreamableHTTPClientTransport(new URL(url), { requestInit: { headers } });
  const client = new Client({ name: "test", version: "1" });
  await client.connect(transport);
  const succeeded = new Set<string>();

  async function tryTool(name: string, args: object = {}): Promise<ToolAnswer> {
    const { content, isError = false } = CallToolResultSchema.parse(
      await client.callTool({ name, arguments: { ...args } }),
    );
    const whole = content.map((item) => (item.type === "text" ? item.text : "")).join("");
    const [text = "", meta = "null"] = whole.split(/\n<session-meta>|<\/session-meta>$/);
    const image = content.find((item) => item.type === "image");
    const png = image && Buffer.from(image.data, "base64");
    return { isError, text, json: parsedJson(text), meta: JSON.parse(meta), png };
  }

  /** Calls a tool. Throws if it fails, or if anything that it does after its write fails. */
  async function call(name: string, args?: object): Promise<ToolAnswer> {
    const answer = await tryTool(name, args);
    if (answer.isError || answer.json?.diagnosticsError) throw new Error(`${name} failed: ${answer.text}`);
    succeeded.add(name);
    return answer;
  }

  return {
    transport,
    call,
    succeeded,
    /** Calls a tool that has to fail, and returns its error. */
    async refusal(name: string, args?: object): Promise<string> {
      const { isError, text } = await tryTool(name, args);
      if (!isError) throw new Error(`${name} was not refused: ${text}`);
      return text;
    },
    /** Calls a tool with the current revision. */
    callAtRevision: async (name: string, args?: object) =>
      call(name, { expectedRevision: (await call("ping")).meta.revision, ...args }),
    tools: async () => (await client.listTools()).tools,
    close: () => client.close(),
  };
}

export async function postJson(url: string, route: string, headers: Record<string, string>, body?: unknown) {
  const response = await fetch(new URL(route, url), { method: "POST", headers, body: JSON.stringify(body) });
  const json: Wire = await response.json();
  return { status: response.status, json };
}
