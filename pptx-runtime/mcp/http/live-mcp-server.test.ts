import { request } from "node:http";
import { json } from "node:stream/consumers";
import { expect, onTestFinished, test, vi } from "vitest";
import { MIB } from "../../../shared/index.ts";
import { deckWithEdges } from "../../workspace/testing/edits.ts";
import { LIVE_MCP_CAPABILITY_HEADER, LIVE_MCP_PROCESS_TOKEN_HEADER, type McpSessionCloseEvent } from "../index.ts";
import { AS_BACKEND, agentOn, testServer } from "../testing/test-server.ts";

const HOUR_MS = 3_600_000;
const USAGE = { generation: "g", revision: 1, ready: true, owners: [{ ownerKey: "o", threadId: "t" }] };
const holding = (token: string) => ({ [LIVE_MCP_CAPABILITY_HEADER]: token });

/** Sends a request with any Host and Origin, which `fetch` doesn't allow. Returns the status and the error's code. */
function send(port: number, line: string, headers: Record<string, string>, body = ""): Promise<string> {
  const [method, path] = line.split(" ");
  return new Promise((resolve, reject) => {
    request({ host: "127.0.0.1", port, method, path, headers }, async (response) => {
      const { error } = (await json(response)) as { error?: { code: string } };
      resolve(`${response.statusCode} ${error?.code}`);
    })
      .on("error", reject)
      .end(body);
  });
}

test("foreign hosts and origins, wrong tokens and malformed requests are refused", async () => {
  const { port, workspaceRoot } = await testServer({ onTaskUsage: () => {} });
  const surface = { surfaceId: "gone", surfaceEpoch: 1 };
  const lease = { allowOpen: true, clientId: "c", workspaceRoot };
  const cases: [string, string, Record<string, string>, unknown?][] = [
    ["403 LOCAL_REQUEST_REQUIRED", "POST /bootstrap", { ...AS_BACKEND, host: `evil.example:${port}` }, lease],
    ["403 LOCAL_REQUEST_REQUIRED", "POST /bootstrap", { ...AS_BACKEND, host: "localhost" }, lease],
    ["403 LOCAL_REQUEST_REQUIRED", "POST /mcp", { origin: "https://evil.example" }],
    ["403 LOCAL_REQUEST_REQUIRED", "POST /mcp", { origin: "null" }],
    ["200 undefined", "POST /bootstrap?x", { ...AS_BACKEND, origin: `http://localhost:${port}` }, lease],
    ["401 PROCESS_TOKEN_INVALID", "POST /bootstrap", { [LIVE_MCP_PROCESS_TOKEN_HEADER]: "q".repeat(32) }, lease],
    ["401 PROCESS_TOKEN_INVALID", "POST /task-usage", {}, USAGE],
    ["401 PROCESS_TOKEN_INVALID", "POST /rebind", {}],
    ["409 REBIND_UNSUPPORTED", "POST /rebind", AS_BACKEND],
    ["401 CAPABILITY_INVALID", "POST /mcp", {}],
    ["401 CAPABILITY_INVALID", "POST /mcp", holding(`pptx_cap_${"a".repeat(43)}`)],
    ["401 CAPABILITY_INVALID", "POST /renew", AS_BACKEND],
    ["400 MCP_SESSION_REQUIRED", "GET /mcp", {}],
    ["404 MCP_SESSION_UNKNOWN", "POST /mcp", { "mcp-session-id": "" }],
    ["404 NOT_FOUND", "POST /mcp/", {}],
    ["404 NOT_FOUND", "GET /.well-known/oauth-protected-resource", {}],
    ["400 INVALID_REQUEST", "POST /bootstrap", AS_BACKEND, { ...lease, ttlMs: 1.5 }],
    ["400 INVALID_REQUEST", "POST /bootstrap", AS_BACKEND, { ...lease, bindingId: "b" }],
    ["400 PPTX_BINDING_SELECTOR_REQUIRED", "POST /bootstrap", AS_BACKEND, { surface, bindingId: "b" }],
    ["409 PPTX_SURFACE_UNAVAILABLE", "POST /bootstrap", AS_BACKEND, { surface }],
    ["409 BINDING_INVALID", "POST /bootstrap", AS_BACKEND, { bindingId: "b" }],
    ["500 INTERNAL_ERROR", "POST /bootstrap", AS_BACKEND, { ...lease, workspaceRoot: "relative" }],
    ["400 INTERNAL_ERROR", "POST /bootstrap", AS_BACKEND, "x".repeat(2 * MIB)],
    ["200 undefined", "POST /task-usage", AS_BACKEND, USAGE],
    ["400 PPTX_SURFACE_UNAVAILABLE", "POST /task-usage", AS_BACKEND, { ...USAGE, extra: 1 }],
  ];
  for (const [expected, line, headers, body] of cases) {
    expect(await send(port, line, headers, JSON.stringify(body)), line + JSON.stringify(headers)).toBe(expected);
  }
  await expect(testServer({ processToken: "p".repeat(31) })).rejects.toThrow("at least 32 bytes");
  await expect(testServer({ port })).rejects.toMatchObject({ code: "EADDRINUSE" });
});

test("a surface's capability reaches that surface's document and no other file, and another capability can't use its MCP session", async () => {
  const server = await testServer({ resolveCurrentSurface: ({ surfaceId }) => ({ surfaceId, surfaceEpoch: 7 }) });
  const { workingPath, documentId } = await server.show(await server.put("a.pptx", deckWithEdges(10)));
  const bootstrap = async (body: object) => (await server.post("/bootstrap", AS_BACKEND, body)).json;
  const first = await bootstrap({ surface: { surfaceId: workingPath, surfaceEpoch: 1 } });
  const second = await bootstrap({ bindingId: first.bindingId });
  const agent = await server.connect(first.capability);
  expect((await agent.call("ping")).meta).toMatchObject({ documentId, revision: 0, aiRun: { status: "idle" } });
  const offered = (await agent.tools()).map(({ name }) => name);
  expect([offered.includes("apply_ops"), offered.includes("open_pptx")]).toEqual([true, false]);

  const stolen = { "mcp-session-id": agent.transport.sessionId ?? "", ...holding(second.capability) };
  expect(await send(server.port, "POST /mcp", stolen, "{}")).toBe("401 CAPABILITY_INVALID");
  const { error } = await bootstrap({ surface: { surfaceId: "old", surfaceEpoch: 1 } });
  expect(error.currentSurface).toEqual({ surfaceId: "old", surfaceEpoch: 7 });
});

test("each use extends a lease, up to two hours in all, and an expired lease is refused", async () => {
  let now = 0;
  const { agent, post, token } = await agentOn(deckWithEdges(10), { now: () => now });
  for (let step = 0; step < 3; step++) {
    now += 9 * 60_000;
    await agent.call("ping");
  }
  const renewed = await post("/renew", holding(token), { ttlMs: 3 * HOUR_MS });
  expect(renewed.json).toEqual({ expiresAt: 2 * HOUR_MS, cappedByAbsoluteMax: true });
  now = 2 * HOUR_MS;
  await expect(agent.call("ping")).rejects.toThrow("CAPABILITY_INVALID");
  expect((await post("/renew", holding(token))).status).toBe(401);
});

test.each([
  ["idle", 2],
  ["close-now", 1],
])("releasing a lease with strategy %s ends its sessions and leaves %i workspace actors", async (strategy, actors) => {
  const closes: McpSessionCloseEvent[] = [];
  const activity: boolean[] = [];
  const { agent, post, token, workspace } = await agentOn(deckWithEdges(10), {
    onSessionLog: (event) => closes.push(event),
    onRequestActivity: (_, isActive) => activity.push(isActive),
  });
  expect((await post("/release", holding(token), { strategy })).json).toEqual({ released: true });
  expect(closes).toMatchObject([{ reason: "release", calls: 0 }]);
  expect(JSON.stringify(closes)).not.toContain(token);
  expect([activity[0], activity.at(-1), workspace.inspect().actors]).toEqual([true, false, actors]);
  await expect(agent.call("ping")).rejects.toThrow("MCP_SESSION_UNKNOWN");
});

test("an MCP session ends when its client deletes it, or after it has been idle", async () => {
  let now = 0;
  const reasons: string[] = [];
  const server = await testServer({
    now: () => now,
    sessionIdleTtlMs: 1000,
    sessionSweepIntervalMs: 5,
    onSessionLog: ({ reason }) => reasons.push(reason),
  });
  const token = await server.lease();
  await (await server.connect(token)).transport.terminateSession();
  await (await server.connect(token)).close();
  const later = () => {
    now += 1001;
    return reasons;
  };
  await expect.poll(later).toEqual(["client-delete", "sweep-idle"]);
});

test("without authorisation, a client stays with the document that had the focus when it connected, until a rebind", async () => {
  let now = 0;
  const server = await testServer({ authMode: "none", now: () => now });
  await expect(server.connect()).rejects.toThrow("NO_FOCUSED_PPT_SESSION");
  const first = await server.show(await server.put("a.pptx", deckWithEdges(10)));
  const agent = await server.connect();
  const second = await server.show(await server.put("b.pptx", deckWithEdges(20)));
  now += 3 * HOUR_MS;
  expect((await agent.call("ping")).meta.documentId).toBe(first.documentId);

  await server.workspace.beginCloseAccess(first.sourceAccessToken);
  await expect(agent.call("ping")).rejects.toThrow("PINNED_DOCUMENT_UNAVAILABLE");
  expect((await server.post("/rebind", AS_BACKEND)).json.previousDocumentId).toBe(first.documentId);
  expect((await agent.call("ping")).meta.documentId).toBe(second.documentId);
});

test("a client without a capability gets a lease in development mode only", async () => {
  const off = await testServer({ env: { EX_AGENT_DEBUG: "0", QUORVEL_PPTX_MCP_DEBUG: "1" } });
  await expect(off.connect()).rejects.toThrow("Missing PPT session capability");
  const trace = vi.spyOn(process.stderr, "write").mockReturnValue(true);
  onTestFinished(() => trace.mockRestore());
  const on = await testServer({ env: { EX_AGENT_DEBUG: "1" } });
  expect(await (await on.connect()).refusal("ping")).toContain("NO_BOUND_PPT_SESSION");
  expect(trace).toHaveBeenCalledWith(expect.stringContaining("POST /mcp -> 200 capability=absent"));
});
