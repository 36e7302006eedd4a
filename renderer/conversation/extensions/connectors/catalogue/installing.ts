import type { CatalogueEntry } from "../../../../../shared/conversation/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { reportErrorToast } from "../../../notices/index.ts";
import { announceConnection } from "../connection-toast.ts";
import { showChanged } from "../connector-store.ts";
import { showLogin } from "../login-dialog.tsx";
import { t as connectors } from "../texts.ts";
import { serviceCatalogue } from "./catalogue-store.ts";

/**
 * Adds a service to the person's connectors, and returns whether that has worked. If it has failed, the person has been
 * told. If the service requires a login, that is opened.
 */
export async function install(
  { catalogKey }: CatalogueEntry,
  values: Readonly<Record<string, string>> = {},
): Promise<boolean> {
  try {
    const connector = await callBackend("installConnector", { params: { catalogKey }, body: { values } });
    showChanged(connector);
    void serviceCatalogue.load();
    if (connector.credentialState === "authorization_required") showLogin(connector);
    else announceConnection(connector, connectors.savedNotConnected({ name: connector.name }));
    return true;
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: connectors.createFailed() });
    return false;
  }
}
