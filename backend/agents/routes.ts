import { quorvelRegistry } from "../../shared/conversation/index.ts";
import type { Handlers } from "../server/handlers.ts";

export const AGENT_ROUTES = {
  agents: () => ({ agents: Object.values(quorvelRegistry.getAllConfigs()), teamEnabled: false }),
} satisfies Partial<Handlers>;
