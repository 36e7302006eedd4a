/** The settings that exist only once. */
import type { ProxySettings, SelfEvolution } from "../../shared/conversation/index.ts";
import type { Store } from "./store.ts";

interface Preferences {
  readonly proxy: ProxySettings;
  /** Whether agents can answer with forms. */
  readonly generativeUi: boolean;
  /** Whether agents can do everything without asking, unless a policy forbids it. */
  readonly actsUnasked: boolean;
  /** Whether agents can change files in a conversation's folder without asking. */
  readonly freeWorkspace: boolean;
  /** The ids of the active prohibitions. */
  readonly forbiddenDeeds: readonly string[];
  readonly cleansTrash: boolean;
  /** Whether exported conversations have a note that they were created by AI. */
  readonly watermark: boolean;
  /** The id of the model that the person chose last. */
  readonly chosenModel: string;
  readonly selfEvolution: SelfEvolution;
  /** The names of disabled skills. */
  readonly disabledSkills: readonly string[];
  /** The ids of pinned agents, in their order. */
  readonly pinnedAgents: readonly string[];
  /** Identifies the state of an earlier release's skills that was adopted. */
  readonly adoptedSkills: string;
}

export function readPreference<Name extends keyof Preferences>(
  store: Store,
  name: Name,
): Preferences[Name] | undefined {
  return store.records<Preferences[Name]>("SELECT value FROM preferences WHERE name = ?", name)[0];
}

export function writePreference<Name extends keyof Preferences>(
  store: Store,
  name: Name,
  value: Preferences[Name],
): void {
  store.run("INSERT OR REPLACE INTO preferences VALUES (?, ?)", name, JSON.stringify(value));
}
