import type { SelfEvolution } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { readPreference } from "../store/index.ts";

export function selfEvolution({ store }: Backend): SelfEvolution {
  return readPreference(store, "selfEvolution") ?? "thread";
}
