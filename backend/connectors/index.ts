/** The person's MCP servers, their connections and their tools. */
export { ConnectorConnections, connectWanted } from "./connections.ts";
export { programEnvironment } from "./program-environment.ts";
export { allConnectors } from "./records.ts";
export { CONNECTOR_ROUTES } from "./routes.ts";
export { connectorToolAt, placeOfConnector } from "./tool-places.ts";
export { TurnConnectors } from "./turn-connectors.ts";
