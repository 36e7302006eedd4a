/** Finds earlier answers of the person, so that they aren't asked again. */
import type { Backend } from "../base/index.ts";
import { readPreference } from "../store/index.ts";
import { isGranted, type Permission } from "./grants.ts";

/** The ids of what the person has forbidden: permissions, and the places of connectors. */
export const prohibitions = ({ store }: Backend) => readPreference(store, "forbiddenDeeds") ?? [];
export const actsWithoutAsking = ({ store }: Backend) => readPreference(store, "actsUnasked") ?? false;
export const isWorkspaceFree = ({ store }: Backend) => readPreference(store, "freeWorkspace") ?? false;

/** The person's earlier answer, or "ask" if there is none. A prohibition has priority over earlier permissions. */
export function standingAnswer(
  backend: Backend,
  threadId: string,
  permission: Permission,
  path: string,
): "allowed" | "forbidden" | "ask" {
  const isForbidden = prohibitions(backend).some((id) =>
    permission === "use-connector" ? path.startsWith(`${id}:`) : id === permission,
  );
  if (isForbidden) return "forbidden";
  const isAllowed =
    actsWithoutAsking(backend) ||
    (permission === "overwrite" && isWorkspaceFree(backend)) ||
    isGranted(backend, threadId, permission, path);
  return isAllowed ? "allowed" : "ask";
}
