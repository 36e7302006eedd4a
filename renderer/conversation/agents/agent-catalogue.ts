/** The agents that the backend runs: the built-in ones, and the person's own experts and teams. */
import { useMemo } from "react";
import {
  type AgentFace,
  type AgentRecord,
  type RouteAnswer,
  seedAgentRecords,
  type Thread,
} from "../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../shared/index.ts";
import { callBackend, createCatalogue } from "../backend-access/index.ts";
import { stopAll } from "../base/index.ts";
import { registerReconnectCallback } from "../socket/index.ts";

type Agents = RouteAnswer<"agents">;

const catalogue = createCatalogue<Agents>(() => callBackend("agents"), {
  agents: seedAgentRecords(),
  formerAgents: [],
  teamEnabled: false,
});

export const useAgentCatalogue = catalogue.useCatalogue;
export const refreshAgents = catalogue.refresh;

/** Loads the agents, and loads them again after a lost connection, since the backend may have others by then. */
export function followAgents(): () => void {
  return stopAll([catalogue.follow(), registerReconnectCallback(() => runUnobserved(refreshAgents))]);
}

function faceIn({ agents, formerAgents }: Agents, id: string | undefined): AgentFace | undefined {
  return agents.find((agent) => agent.id === id) ?? formerAgents.find((agent) => agent.id === id);
}

/** The agents to which messages can be sent. */
export function useAgents(): readonly AgentRecord[] {
  return useAgentCatalogue(({ agents }) => agents);
}

/** An agent by its id, including deleted ones, whose messages are still there. */
export function useAgent(id: string | undefined): AgentFace | undefined {
  return useAgentCatalogue((state) => faceIn(state, id));
}

export function findAgent(id: string | undefined): AgentFace | undefined {
  return faceIn(useAgentCatalogue.getState(), id);
}

/** The agent that usually answers in a thread, even if it was deleted. */
export function useUsualFace({ preferredAgentIds, participants }: Thread): AgentFace | undefined {
  const ids = [...preferredAgentIds, ...participants.toReversed()];
  return useAgentCatalogue((state) => ids.flatMap((id) => faceIn(state, id) ?? [])[0]);
}

export function findTeamsOf(memberId: string): readonly AgentRecord[] {
  return useAgentCatalogue.getState().agents.filter(({ memberIds }) => memberIds?.includes(memberId));
}

/** The agents with these ids. Unknown ids are left out. */
export function useAgentsNamed(ids: readonly string[] = []): readonly AgentFace[] {
  const faces = useAgentFaces();
  return ids.flatMap((id) => faces.find((face) => face.id === id) ?? []);
}

export function useAgentFaces(): readonly AgentFace[] {
  const { agents, formerAgents } = useAgentCatalogue();
  return useMemo(() => [...agents, ...formerAgents], [agents, formerAgents]);
}
