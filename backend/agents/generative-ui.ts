import type { Backend } from "../base/index.ts";
import { readPreference } from "../store/index.ts";

/** Whether agents are told how to answer with forms. Forms in earlier messages can still be used. */
export function hasGenerativeUi({ store }: Backend): boolean {
  return readPreference(store, "generativeUi") ?? true;
}
