/** Lists all lasting permissions that the person has given, so that they can revoke them. */
import type { Grant } from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { connectorToolAt } from "../connectors/index.ts";
import { PERMISSIONS, type Permission } from "../interactions/index.ts";

/** The permissions, with the latest first. */
export function allGrants(backend: Backend): Grant[] {
  const rows = backend.store.records<{
    id: number;
    threadId: string | null;
    permission: Permission;
    place: string;
    givenAt: number;
  }>(
    `SELECT json_object('id', id, 'threadId', thread_id, 'permission', deed, 'place', place, 'givenAt', given_at)
     FROM grants ORDER BY id DESC`,
  );
  return rows.map(({ id, threadId, permission, place, givenAt }) =>
    compact({
      id: String(id),
      action: PERMISSIONS[permission],
      place: (permission === "use-connector" ? connectorToolAt(backend, place) : place) || undefined,
      threadId: threadId ?? undefined,
      givenAt,
    }),
  );
}

/** Revokes a permission, from the agent's next step on. */
export function revokeGrant({ store }: Backend, id: string): void {
  store.run("DELETE FROM grants WHERE id = ?", Number(id));
}
