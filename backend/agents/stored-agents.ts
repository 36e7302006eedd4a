/** The stored agents and teams. For built-in ones, only the person's changes are stored. */
import type { AgentFace, ExpertDraft, NewExpert, TeamRecord } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";

type AgentBasics = Pick<ExpertDraft, "displayName" | "roleDescription" | "avatar">;

type StoredAgent =
  | ({ readonly kind: "expert"; readonly id: string } & NewExpert &
      Omit<ExpertDraft, "requiredConnectors" | "imageModel" | "imageAccountRef">)
  | ({ readonly kind: "basics"; readonly id: string } & Partial<AgentBasics>)
  | { readonly kind: "team"; readonly id: string; readonly team: TeamRecord }
  /** An expert or a team that was deleted. */
  | ({ readonly kind: "former" } & AgentFace);
export type StoredExpert = Extract<StoredAgent, { kind: "expert" }>;

/** The agents, sorted by age with the oldest first. */
export function storedAgents<Kind extends StoredAgent["kind"]>({ store }: Backend, kind: Kind) {
  return store.records<Extract<StoredAgent, { kind: Kind }>>(
    "SELECT record FROM agents WHERE record ->> 'kind' = ? ORDER BY position",
    kind,
  );
}

export function saveAgent({ store }: Backend, agent: StoredAgent): void {
  store.save("agents", agent);
}
