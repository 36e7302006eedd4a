import type { Backend } from "../base/index.ts";
import { readPreference } from "../store/index.ts";

/** Whether agents are told how to answer with forms. Those in earlier messages stay usable. */
export function hasGenerativeUi({ store }: Backend): boolean {
  return readPreference(store, "generativeUi") ?? true;
}
