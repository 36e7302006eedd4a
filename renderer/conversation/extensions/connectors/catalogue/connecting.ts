import type { CatalogueEntry } from "../../../../../shared/conversation/index.ts";
import { showCode } from "./code-dialog.tsx";
import { showCredentials } from "./credential-dialog.tsx";
import { install } from "./installing.ts";

/** Connects a service. If it needs any information, the person is asked for that first. */
export async function connectService(service: CatalogueEntry): Promise<void> {
  if (service.authKind === "qr") showCode(service);
  else if (service.fields.length > 0) showCredentials(service);
  else await install(service);
}
