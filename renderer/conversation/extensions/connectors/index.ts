/** Connectors: MCP servers whose tools agents can call. */
export { useConnectors } from "./connector-store.ts";
export { ConnectorsPanel } from "./connectors-panel.tsx";
