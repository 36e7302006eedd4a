import { z } from "zod";

export type AgentId = string;

const AgentConfigSchema = z.object({
  id: z.string().min(1),
  name: z.string(),
  displayName: z.string(),
  nickname: z.string(),
  /** The path of a picture that is served with the page. */
  avatar: z.string(),
  color: z.object({ primary: z.string(), secondary: z.string() }),
  mentionPatterns: z.array(z.string()),
  provider: z.string(),
  defaultModel: z.string(),
  mcpSupport: z.boolean(),
  /** A category of experts, or `agentteam` for a team. Built-in agents have one of their own, which counts as `office`. */
  breedId: z.string(),
  roleDescription: z.string(),
  personality: z.string(),
});
export type AgentConfig = z.infer<typeof AgentConfigSchema>;

interface AgentEntry {
  readonly config: AgentConfig;
}

export function createAgentId(id: unknown): AgentId {
  if (typeof id !== "string" || !id) throw new Error("Invalid agent ID: must be non-empty string");
  return id;
}

/** The known agents, in the order in which they were registered. */
export class AgentRegistry {
  readonly #entries = new Map<string, AgentEntry>();

  register(agentId: string, config: AgentConfig): void {
    // In this message, an agent is a cat, as the breeds of the built-in ones are those of cats.
    if (this.has(agentId)) throw new Error(`Cat "${agentId}" is already registered`);
    this.#entries.set(agentId, { config });
  }

  has(agentId: string): boolean {
    return this.#entries.has(agentId);
  }

  getOrThrow(agentId: string): AgentEntry {
    const entry = this.tryGet(agentId);
    if (!entry) throw new Error(`Unknown agent ID: "${agentId}". Registered: ${this.getAllIds().join(", ")}`);
    return entry;
  }

  tryGet(agentId: string): AgentEntry | undefined {
    return this.#entries.get(agentId);
  }

  getAllIds(): AgentId[] {
    return [...this.#entries.keys()].map(createAgentId);
  }

  getAllConfigs(): Record<AgentId, AgentConfig> {
    return Object.fromEntries([...this.#entries].map(([id, { config }]) => [id, config]));
  }

  getValidAgentIds(): [AgentId, ...AgentId[]] {
    const [first, ...others] = this.getAllIds();
    if (first === undefined) throw new Error("AgentRegistry is empty — was it initialized before use?");
    return [first, ...others];
  }

  reset(): void {
    this.#entries.clear();
  }
}

export const quorvelRegistry = new AgentRegistry();

/** The schema looks the agent up when it validates, not when it is built. */
export function agentIdSchema() {
  return z.string().refine((id) => quorvelRegistry.has(id), {
    error: ({ input }) => `Unknown agent ID: "${input}". Valid: ${quorvelRegistry.getAllIds().join(", ")}`,
  });
}
