/** What agents may do without asking, as the settings list it. */
import { create } from "zustand";
import type { Grant } from "../../../shared/conversation/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

interface GrantList {
  readonly grants: readonly Grant[];
  readonly status: "loading" | "ready" | "failed";
}

export const useGrants = create<GrantList>(() => ({ grants: [], status: "loading" }));
const { setState } = useGrants;

export async function loadGrants(): Promise<void> {
  try {
    setState({ grants: (await callBackend("grants")).grants, status: "ready" });
  } catch {
    setState({ status: "failed" });
  }
}

export async function revokeGrant(id: string): Promise<void> {
  setState(({ grants }) => ({ grants: grants.filter((grant) => grant.id !== id) }));
  try {
    await callBackend("revokeGrant", { params: { id } });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.revokeFailed() });
    await loadGrants();
  }
}
