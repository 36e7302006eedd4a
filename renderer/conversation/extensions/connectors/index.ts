/** MCP servers whose tools agents may call. */
export { useConnectors } from "./connector-store.ts";
export { ConnectorsPanel } from "./connectors-panel.tsx";
