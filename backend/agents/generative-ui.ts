import type { Backend } from "../state.ts";
import { readPreference } from "../store/preferences.ts";

/** Whether agents are told how to answer with forms. Those in earlier messages stay usable. */
export function offersForms({ store }: Backend): boolean {
  return readPreference(store, "generativeUi") ?? true;
}
