import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { expect, onTestFinished, test } from "vitest";
import type { XlsxAgentReplyEnvelope } from "../../shared/workbook/index.ts";
import type { SeenWorkbook, XlsxMcpHost } from "./index.ts";
import { XLSX_CAPABILITY_HEADER, XLSX_PROCESS_TOKEN_HEADER } from "./portable.ts";
import { startRelayXlsxMcp } from "./server.ts";

const TOKEN = "process token of thirty-two bytes";

async function start(host: Partial<XlsxMcpHost> = {}) {
  const calls: unknown[][] = [];
  const seen: (SeenWorkbook | undefined)[] = [];
  const server = await startRelayXlsxMcp({
    port: 0,
    processToken: TOKEN,
    host: {
      describeWorkbook({ threadId }) {
        if (threadId !== "t") throw new Error("Xlsx thread has no active workbook binding");
        return { identity: { handle: "h", generation: 1 }, title: "销售.xlsx", path: "/p/销售.xlsx" };
      },
      async callWorkbook(_, tool, input, lastSeen) {
        calls.push([tool, input]);
        seen.push(lastSeen);
        return reply({ result: { said: tool } });
      },
      saveWorkbook: async () => "/p/销售.xlsx",
      ...host,
    },
  });
  onTestFinished(() => server.close());
  const post = async (
    route: string,
    body: unknown,
    headers: Record<string, string> = { [XLSX_PROCESS_TOKEN_HEADER]: TOKEN },
  ) => {
    const text = typeof body === "string" ? body : JSON.stringify(body);
    const response = await fetch(new URL(route, server.url), { method: "POST", body: text, headers });
    const answer = await response.text();
    return [response.status, answer && JSON.parse(answer)];
  };
  const connect = async (toolProfile: string) => {
    const [, { capability }] = await post("/bootstrap", { threadId: "t", toolProfile });
    const client = new Client({ name: "test", version: "1" });
    const requestInit = { headers: { [XLSX_CAPABILITY_HEADER]: capability } };
    await client.connect(new StreamableHTTPClientTransport(new URL(server.url), { requestInit }));
    onTestFinished(() => client.close());
    return { client, capability };
  };
  return { post, connect, calls, seen };
}

const reply = (more: Partial<XlsxAgentReplyEnvelope>): XlsxAgentReplyEnvelope => ({
  requestId: "r",
  workbookSessionId: "w",
  rendererEpoch: 1,
  startRevision: 4,
  endRevision: 5,
  ok: true,
  ...more,
});

test("who may ask for what", async () => {
  const { post } = await start();
  const noWorkbook = { error: "XLSX_WORKBOOK_BINDING_UNAVAILABLE" };
  const invalid = { error: "XLSX_CAPABILITY_INVALID" };
  expect(await post("/bootstrap?a", {})).toEqual([404, ""]);
  expect(await post("/bootstrap", { threadId: "t" }, {})).toEqual([403, { error: "XLSX_PROCESS_TOKEN_INVALID" }]);
  expect(await post("/bootstrap", { threadId: "other" })).toEqual([409, noWorkbook]);
  expect(await post("/bootstrap", { threadId: "t".repeat(257) })).toEqual([409, noWorkbook]);
  expect(await post("/bootstrap", "?")).toEqual([409, { error: "XLSX_IPC_UNAVAILABLE" }]);
  expect(await post("/save", { capability: "" })).toEqual([403, invalid]);
  expect(await post("/mcp", {}, { [XLSX_CAPABILITY_HEADER]: TOKEN })).toEqual([401, invalid]);
  const [, { capability, workbook }] = await post("/bootstrap", { threadId: "t" });
  expect(workbook).toEqual({ title: "销售.xlsx", path: "/p/销售.xlsx" });
  expect(await post("/save", { capability })).toEqual([200, { path: "/p/销售.xlsx" }]);
  expect(await post("/release", { capability })).toEqual([200, null]);
  expect(await post("/save", { capability })).toEqual([403, invalid]);
});

test("task usage", async () => {
  const usage = { generation: "g", revision: 1, ready: true, owners: [] };
  const refusal = { error: "XLSX_SURFACE_UNAVAILABLE" };
  const heard: unknown[] = [];
  const taking = await start({ updateTaskUsage: (given) => heard.push(given) });
  expect(await taking.post("/task-usage", usage)).toEqual([200, { ok: true }]);
  expect(heard).toEqual([usage]);
  expect(await taking.post("/task-usage", { ...usage, revision: 0 })).toEqual([400, refusal]);
  expect(await taking.post("/task-usage", " ".repeat(2 ** 24 + 1))).toEqual([413, refusal]);
  expect(await (await start()).post("/task-usage", usage)).toEqual([503, refusal]);
});

test("an agent gets the tools of its profile, and the page's answers", async () => {
  const { connect, calls, seen } = await start();
  const { client } = await connect("edit");
  const { tools } = await client.listTools();
  const names = tools.map(({ name }) => name);
  expect(names).toContain("propose_operations");
  expect(names).not.toContain("select_range");
  const reader = await (await connect("read_only")).client.listTools();
  expect(reader.tools.map(({ name }) => name)).not.toContain("propose_operations");

  const cells = { name: "read_cells", arguments: { addresses: ["b7"] } };
  expect(await client.callTool(cells)).toEqual({ content: [{ type: "text", text: '{"said":"read_cells"}' }] });
  await client.callTool(cells);
  expect(calls[0]).toEqual(["read_cells", { addresses: ["B7"] }]);
  expect(seen).toEqual([undefined, { workbookSessionId: "w", rendererEpoch: 1, revision: 5 }]);

  const guide = await client.callTool({ name: "load_guide", arguments: { guides: ["charts", "cooking"] } });
  expect(JSON.stringify(guide)).toMatch(/add_chart \{sheetId.*No guide named cooking/);
  expect(calls).toHaveLength(2);
});

test("account numbers that lost digits aren't shown with zeros in search results", async () => {
  const matches = [
    { address: "B2", value: 6.222021304012345e18 },
    { address: "C2", value: 1204500.5 },
  ];
  const { connect } = await start({ callWorkbook: async () => reply({ result: { matches } }) });
  const { client } = await connect("read_only");
  const { content } = await client.callTool({ name: "find_cells", arguments: { query: "2" } });
  const told = "6.22202130401235E+18 (digits after the 15th are lost)";
  expect(content).toEqual([
    { type: "text", text: JSON.stringify({ matches: [{ ...matches[0], value: told }, matches[1]] }) },
  ]);
});

test("errors are explained to the agent, without private details", async () => {
  const answers = [
    () => reply({ ok: false, error: { code: "XLSX_PLAN_REFUSED", message: "No such sheet" }, result: { done: 1 } }),
    () => Promise.reject(new Error("Xlsx agent revision is stale in /home/ada")),
    () => Promise.reject(new Error("secret")),
  ];
  const { connect } = await start({ callWorkbook: async () => answers.shift()?.() ?? reply({}) });
  const { client } = await connect("edit");
  const say = async (input: object) => {
    const { content, isError } = await client.callTool({
      name: "propose_operations",
      arguments: { summary: "s", ...input },
    });
    expect(isError).toBe(true);
    return JSON.stringify(content);
  };
  const operations = [{ op: "clear_filter", sheetId: "s" }];
  expect(await say({ operations: [{ op: "clear_filter" }] })).toContain("operations[0].sheetId");
  expect(await say({ operations })).toContain('XLSX_PLAN_REFUSED: No such sheet\\n{\\"done\\":1}');
  expect(await say({ operations })).toMatch(/XLSX_REVISION_STALE: .*Read what/);
  expect(await say({ operations })).not.toContain("secret");
});
