/** What agents may do without asking, as the settings list it. */
import type { Grant } from "../../../shared/conversation/index.ts";
import { callBackend, createCatalogue } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

const catalogue = createCatalogue<{ readonly grants: readonly Grant[] }>(() => callBackend("grants"), { grants: [] });

export const useGrants = catalogue.useCatalogue;
export const loadGrants = catalogue.load;

export async function revokeGrant(id: string): Promise<void> {
  catalogue.show({ grants: useGrants.getState().grants.filter((grant) => grant.id !== id) });
  try {
    await callBackend("revokeGrant", { params: { id } });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.revokeFailed() });
    await loadGrants();
  }
}
