import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { callBackend, createCatalogue } from "../../backend-access/index.ts";
import { stopAll } from "../../base/index.ts";
import { onSocketEvent, registerReconnectCallback } from "../../socket/index.ts";

interface Connectors {
  /** All connectors, the oldest first. */
  readonly connectors: readonly McpConnector[];
}

const catalogue = createCatalogue<Connectors>(async () => ({ connectors: await callBackend("connectors") }), {
  connectors: [],
});

export const useConnectors = catalogue.useCatalogue;
export const loadConnectors = catalogue.load;

/** Follows the connectors. The backend reports every change, including those of connections. */
export function followConnectors(): () => void {
  return stopAll([
    catalogue.follow(),
    onSocketEvent("connectors_changed", catalogue.show),
    registerReconnectCallback(() => useConnectors.getState().status !== "loading" && void loadConnectors()),
  ]);
}

export function showChanged(changed: McpConnector): void {
  const { connectors } = useConnectors.getState();
  const isKnown = connectors.some(({ id }) => id === changed.id);
  catalogue.show({
    connectors: isKnown ? connectors.map((one) => (one.id === changed.id ? changed : one)) : [...connectors, changed],
  });
}

/** Changes a connector on this page only, until the backend reports its state. */
export function mark(id: string, change: Partial<McpConnector>): void {
  const connector = useConnectors.getState().connectors.find((one) => one.id === id);
  if (connector) showChanged({ ...connector, ...change });
}
