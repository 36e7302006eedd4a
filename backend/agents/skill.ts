/** An agent as the loop takes it: its prompt, and the tools. */
import type { AgentSkill } from "../../ai-core/index.ts";
import type { AgentConfig } from "../../shared/conversation/index.ts";
import { systemPrompt } from "./prompt.ts";
import { toolsOnOffer } from "./tools/table.ts";
import type { ToolContext } from "./tools/tool.ts";

export function agentSkill(agent: AgentConfig, turn: Omit<ToolContext, "signal">): AgentSkill {
  return {
    id: agent.id,
    get systemPrompt() {
      return systemPrompt(agent, turn.slides);
    },
    get tools() {
      return toolsOnOffer(turn.slides).map(({ definition }) => definition);
    },
    buildContext: () => turn.slides.situation,
    async executeTool({ name, input }, signal) {
      const tool = toolsOnOffer(turn.slides).find(({ definition }) => definition.name === name);
      if (!tool) throw new Error(`No tool named ${name} is on offer now`);
      const result = await tool.run(input, { ...turn, signal });
      return { summary: name, ...(typeof result === "string" ? { output: result } : result) };
    },
  };
}
