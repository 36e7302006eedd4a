/** The prompt and the tools of an agent for its loop. */
import type { AgentSkill } from "../../ai-core/index.ts";
import type { AgentRecord } from "../../shared/conversation/index.ts";
import { hasGenerativeUi } from "../agents/index.ts";
import type { TurnConnectors } from "../connectors/index.ts";
import { votesPrompt } from "../feedback/index.ts";
import { skillsPrompt } from "../skills/index.ts";
import { type Tool, type TurnContext, toolsOnOffer } from "../tools/index.ts";
import { missingTool } from "./missing-tool.ts";
import { systemPrompt } from "./prompt.ts";

/** The part of a turn that the loop needs. */
export interface AgentContext extends TurnContext {
  readonly connectors: TurnConnectors;
}

/** Offers tools and instructions to the model. Each is read again before every request. */
export interface Offer {
  prompt(): string;
  tools(): readonly Tool[];
  /** Describes the present state, which is sent with each instruction. */
  situation?(): string;
}

/** Builds the prompt and the tools. `more` is for the leader of a team. */
export function agentSkill(agent: AgentRecord, turn: AgentContext, more?: Offer): AgentSkill {
  // A request from a slides editor only concerns its presentation, so there are no connectors.
  const connectors = turn.slides.isConfined ? undefined : turn.connectors;
  return skillWith(agent.id, turn, {
    prompt: () =>
      [
        systemPrompt(agent, turn, hasGenerativeUi(turn.backend)),
        skillsPrompt(turn.backend, agent),
        connectors?.prompt,
        votesPrompt(turn.backend, turn.thread.id, agent.id),
        more?.prompt(),
      ]
        .filter(Boolean)
        .join("\n\n"),
    tools: () => [...(more?.tools() ?? []), ...toolsOnOffer(turn), ...(connectors?.tools ?? [])],
    situation: () => [turn.slides.situation, turn.workbook.situation].filter(Boolean).join("\n"),
  });
}

export function skillWith(id: string, turn: AgentContext, offer: Offer): AgentSkill {
  const unread = new Set<string>();
  return {
    id,
    get systemPrompt() {
      return offer.prompt();
    },
    get tools() {
      return offer.tools().map(({ definition }) => definition);
    },
    buildContext: () => offer.situation?.() ?? "",
    beforeRequest: () => unread.clear(),
    async executeTool({ name, input }, signal, maxBytes) {
      const tools = offer.tools();
      const tool = tools.find(({ definition }) => definition.name === name);
      if (!tool) {
        const onOffer = tools.map(({ definition }) => definition.name);
        throw missingTool(name, onOffer, turn);
      }
      const context = { ...turn, signal, maxBytes, unread };
      const result = await tool.run(tool.tells ? input : turn.secrets.revealIn(input), context);
      const { output, images } = typeof result === "string" ? { output: result, images: [] } : result;
      const news = [await turn.slides.news(), await turn.workbook.news()].filter(Boolean);
      const told = news.length > 0 ? `${output}\n[System] ${news.join(" ")}` : output;
      return { summary: name, output: turn.secrets.hide(told), images };
    },
  };
}
