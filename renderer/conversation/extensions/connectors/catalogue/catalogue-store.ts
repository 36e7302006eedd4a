import type { CatalogueEntry } from "../../../../../shared/conversation/index.ts";
import { callBackend, createCatalogue } from "../../../backend-access/index.ts";

interface Services {
  readonly services: readonly CatalogueEntry[];
}

/** The services that can be connected without any configuration. */
export const serviceCatalogue = createCatalogue<Services>(
  async () => ({ services: await callBackend("connectorCatalogue") }),
  { services: [] },
);

/** Finds a service by the key or the name that an expert uses for it. */
export function serviceNamed(
  services: readonly CatalogueEntry[],
  name: string | undefined,
): CatalogueEntry | undefined {
  return services.find((service) => service.catalogKey === name || service.name === name);
}
