import { expect, test } from "vitest";
import {
  AgentRegistry,
  agentIdSchema,
  MessageSchema,
  QUORVEL_CONFIGS,
  registerBuiltInAgents,
  routePath,
  SignalSourceSchema,
  sessionUsageDayFormatter,
} from "../index.ts";

test("a registry keeps its order, refuses an id twice, and names what it has", () => {
  const registry = new AgentRegistry();
  expect(() => registry.getValidAgentIds()).toThrow("AgentRegistry is empty");
  const configs = Object.values(QUORVEL_CONFIGS).slice(0, 2);
  for (const config of configs) registry.register(config.id, config);
  for (const config of configs)
    expect(() => registry.register("opus", config)).toThrow('Cat "opus" is already registered');
  expect(registry.getOrThrow("opus").config.id).toBe("opus");
  expect(() => registry.getOrThrow("x")).toThrow('Unknown agent ID: "x". Registered: opus, codex');
});

test("a schema asks the registry when it validates", () => {
  const schema = agentIdSchema();
  registerBuiltInAgents();
  expect(schema.parse("codex")).toBe("codex");
  expect(schema.safeParse("x").error?.issues[0]?.message).toBe(
    'Unknown agent ID: "x". Valid: opus, codex, gemini, ombrelvarn',
  );
});

test.each([
  [{ createdAt: 0 }, true],
  [{ createdAt: "soon" }, false],
  [{ createdAt: null }, false],
  [{ content: [{ type: "tool_result", toolId: "a" }] }, true],
  [{ content: [{ type: "image" }] }, false],
  [{ sender: { type: "agent", agentId: "x" } }, false],
])("a message with %j is valid: %s", (change, isValid) => {
  const message = { id: "m", threadId: "t", sender: { type: "user", userId: "u" }, content: [], status: "complete" };
  expect(MessageSchema.safeParse({ ...message, createdAt: 1, updatedAt: "2026-01-31", ...change }).success).toBe(
    isValid,
  );
});

test("a source's id is a safe slug", () => {
  const valid = ["news_1", "-a", "_a", "a.b", "a b"].filter((id) => SignalSourceSchema.shape.id.safeParse(id).success);
  expect(valid).toEqual(["news_1"]);
});

test("the usage day changes at 16:00 UTC", () => {
  const days = ["15:59:59", "16:00:00"].map((time) => sessionUsageDayFormatter.format(new Date(`2026-01-31T${time}Z`)));
  expect(days).toEqual(["2026-01-31", "2026-02-01"]);
});

test("a parameter cannot change the route", () => {
  expect(routePath("listMessages", { params: { id: "a/../b?" }, query: { before: "x&y", limit: undefined } })).toBe(
    "/api/threads/a%2F..%2Fb%3F/messages?before=x%26y",
  );
});
