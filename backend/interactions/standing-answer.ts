/** Finds earlier answers of the person, so that they aren't asked again. */
import type { Backend } from "../base/index.ts";
import { readPreference } from "../store/index.ts";
import { type Deed, isGranted } from "./grants.ts";

export const forbiddenDeeds = ({ store }: Backend) => readPreference(store, "forbiddenDeeds") ?? [];
export const actsUnasked = ({ store }: Backend) => readPreference(store, "actsUnasked") ?? false;
export const isWorkspaceFree = ({ store }: Backend) => readPreference(store, "freeWorkspace") ?? false;

/** The person's earlier answer, or "ask" if there is none. A prohibition has priority over earlier permissions. */
export function standingAnswer(
  backend: Backend,
  threadId: string,
  deed: Deed,
  path: string,
): "allowed" | "forbidden" | "ask" {
  const isForbidden = forbiddenDeeds(backend).some((id) =>
    deed === "use-connector" ? path.startsWith(`${id}:`) : id === deed,
  );
  if (isForbidden) return "forbidden";
  const isAllowed =
    actsUnasked(backend) ||
    (deed === "overwrite" && isWorkspaceFree(backend)) ||
    isGranted(backend, threadId, deed, path);
  return isAllowed ? "allowed" : "ask";
}
