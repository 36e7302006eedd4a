import {
  type AgentId,
  DEFAULT_AGENT_ID,
  mentionedAgent,
  type Send,
  type Thread,
  usualAgent,
} from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { agentById, allAgents } from "./agents.ts";

/** The agent that answers a message. */
export function addressee(
  backend: Backend,
  thread: Thread,
  { targetAgentId, content }: Pick<Send, "targetAgentId" | "content">,
): AgentId {
  if (targetAgentId !== undefined) return agentById(backend, targetAgentId).id;
  const agents = allAgents(backend);
  const usual = usualAgent(agents, thread);
  return (mentionedAgent(agents, content, usual) ?? usual)?.id ?? DEFAULT_AGENT_ID;
}
