/** The agents that the backend runs. The built-in ones stand in until it has answered. */
import { create } from "zustand";
import { type AgentConfig, QUORVEL_CONFIGS } from "../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../shared/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { registerReconnectCallback } from "../socket/index.ts";

interface AgentCatalogue {
  readonly agents: readonly AgentConfig[];
  readonly teamEnabled: boolean;
}

const useCatalogue = create<AgentCatalogue>(() => ({ agents: Object.values(QUORVEL_CONFIGS), teamEnabled: false }));

/** Each connection loads it, which is also the retry of a load that failed. */
export function followAgents(): () => void {
  return registerReconnectCallback(() => runUnobserved(async () => useCatalogue.setState(await callBackend("agents"))));
}

function agentIn({ agents }: AgentCatalogue, id: string | undefined): AgentConfig | undefined {
  return agents.findLast((agent) => agent.id === id);
}

export function useAgents(): readonly AgentConfig[] {
  return useCatalogue(({ agents }) => agents);
}

export function useAgent(id: string | undefined): AgentConfig | undefined {
  return useCatalogue((catalogue) => agentIn(catalogue, id));
}

export function findAgent(id: string | undefined): AgentConfig | undefined {
  return agentIn(useCatalogue.getState(), id);
}
