import type { Handlers } from "../base/index.ts";
import { readPreference, writePreference } from "../store/index.ts";
import { allAgents, changeAgent, createExpert, deleteAgent, formerAgents } from "./agents.ts";
import { hasGenerativeUi } from "./generative-ui.ts";

export const AGENT_ROUTES = {
  agents: (backend) => ({ agents: allAgents(backend), formerAgents: formerAgents(backend), teamEnabled: true }),
  createExpert: (backend, { body }) => createExpert(backend, body),
  changeAgent: (backend, { params, body }) => changeAgent(backend, params.id, body),
  deleteAgent(backend, { params }) {
    deleteAgent(backend, params.id);
    return { ok: true };
  },

  pinnedAgents: ({ store }) => ({ ids: [...(readPreference(store, "pinnedAgents") ?? [])] }),
  setPinnedAgents({ store }, { body }) {
    writePreference(store, "pinnedAgents", body.ids);
    return { ok: true };
  },

  generativeUi: (backend) => ({ enabled: hasGenerativeUi(backend) }),
  setGenerativeUi(backend, { body }) {
    writePreference(backend.store, "generativeUi", body.enabled);
    return body;
  },
} satisfies Partial<Handlers>;
