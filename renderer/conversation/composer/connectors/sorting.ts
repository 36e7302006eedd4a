import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";

function rankOf({ status, enabled }: McpConnector): number {
  if (status === "connected") return enabled ? 0 : 1;
  return status === "connection_failed" ? 2 : status === "connecting" ? 3 : 4;
}

/** Those that agents can use now come first. */
export function listedConnectors(connectors: readonly McpConnector[], keyword: string): McpConnector[] {
  return connectors.filter(({ name }) => isFoundIn([name], keyword)).sort((one, other) => rankOf(one) - rankOf(other));
}
