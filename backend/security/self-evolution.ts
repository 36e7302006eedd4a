import type { SelfEvolution } from "../../shared/conversation/index.ts";
import type { Backend } from "../state.ts";
import { readPreference } from "../store/preferences.ts";

export function selfEvolution({ store }: Backend): SelfEvolution {
  return readPreference(store, "selfEvolution") ?? "thread";
}
