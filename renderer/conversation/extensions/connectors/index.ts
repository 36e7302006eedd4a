/** MCP servers whose tools agents may call. */
export { ConnectorIcon } from "./connector-icon.tsx";
export { connect, disconnect, loadConnectors, setEnabled, useConnectors } from "./connector-list.ts";
export { ConnectorsPanel } from "./connectors-panel.tsx";
