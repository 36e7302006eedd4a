/** How an agent's loop reaches its model and what it keeps in mind, whether it answers alone or in a team. */
import type { AgentLoopOptions } from "../../ai-core/index.ts";
import type { ContextBudget } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import type { TurnSecrets } from "../interactions/index.ts";
import { type StoredModel, transportFor } from "../models/index.ts";
import { withinBudget } from "./context-budget.ts";

const MAX_HISTORY_MESSAGES = 1000;
/** Cautious: a token is three or four bytes of text, and the answer needs room too. */
const HISTORY_BYTES_PER_TOKEN = 2;
/** What a picture costs has little to do with the size of its file. */
const TOKENS_PER_PICTURE = 1600;

/** A team asks at once for much, and one refusal would lose what the others have done. */
const TEAM_PATIENCE_MS = 180_000;

interface Answering {
  readonly model: StoredModel | undefined;
  readonly contextBudget: ContextBudget | undefined;
  readonly secrets: TurnSecrets;
  readonly inTeam: boolean;
}

export type LoopSetup = Omit<AgentLoopOptions, "skill">;

export function loopSetup(backend: Backend, { model, contextBudget, secrets, inTeam }: Answering): LoopSetup {
  const transport = transportFor(backend, model, inTeam ? { patienceMs: TEAM_PATIENCE_MS } : {});
  return {
    transport: secrets.around(withinBudget(transport, contextBudget)),
    maxHistory: MAX_HISTORY_MESSAGES,
    compaction: compactionFor(model),
    mediaHistory: { logicalBytes: () => TOKENS_PER_PICTURE * HISTORY_BYTES_PER_TOKEN },
    keepFailedRuns: true,
    toolImages: true,
  };
}

function compactionFor(model: StoredModel | undefined): AgentLoopOptions["compaction"] {
  if (!model?.contextWindow) return {};
  const maxBytes = model.contextWindow * HISTORY_BYTES_PER_TOKEN;
  return { maxBytes, keepRecentBytes: maxBytes / 3 };
}
