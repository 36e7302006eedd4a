import { expect, test } from "vitest";
import { composeSkills } from "./compose-skills.ts";
import type { AgentSkill } from "./contract.ts";

function skill(id: string, names: readonly string[], more: Partial<AgentSkill> = {}): AgentSkill {
  return {
    id,
    systemPrompt: "",
    tools: names.map((name) => ({ name, description: name, inputSchema: {} })),
    executeTool: async ({ name }) => ({ output: `${id} ran ${name}`, summary: name }),
    ...more,
  };
}

const call = (name: string) => ({ id: "1", name, input: {} });

test("several skills can be combined into one, also if their tools change", async () => {
  const offered = ["read"];
  const texts = skill("texts", offered, { systemPrompt: "Write well.", buildContext: () => "Page 2" });
  const checks = skill("checks", ["check"], { verifyResponse: (text) => (text === "Done" ? "Check it first." : null) });
  const both = composeSkills("both", "You edit.", [texts, skill("quiet", []), checks]);
  expect([both.systemPrompt, both.buildContext?.()]).toEqual(["You edit.\n\nWrite well.", "Page 2"]);
  expect([both.verifyResponse?.("Done", []), both.verifyResponse?.("Checked", [])]).toEqual([
    "Check it first.",
    undefined,
  ]);

  const run = async (name: string) => (await both.executeTool(call(name), new AbortController().signal, 100)).output;
  expect(await Promise.all(["check", "read", "draw"].map(run))).toEqual([
    "checks ran check",
    "texts ran read",
    "Unknown tool: draw",
  ]);

  const twice = composeSkills("twice", "", [texts, skill("more", ["read"])]);
  expect(() => twice.tools).toThrow("duplicate tool name: read");
});
