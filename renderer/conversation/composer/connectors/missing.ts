import type { AgentRecord, McpConnector } from "../../../../shared/conversation/index.ts";
import { useConnectors } from "../../extensions/index.ts";

export interface MissingConnector {
  readonly name: string;
  /** Absent when the person has no connector of this name. */
  readonly connector?: McpConnector;
}

/** The connectors that an expert or a team needs, but can't use now. */
function missingConnectors(
  { requiredConnectors = [] }: Pick<AgentRecord, "requiredConnectors">,
  connectors: readonly McpConnector[],
): MissingConnector[] {
  return requiredConnectors.flatMap((name) => {
    const connector = connectors.find((one) => one.name === name || one.catalogKey === name);
    if (!connector) return { name };
    return connector.enabled && connector.status === "connected" ? [] : { name, connector };
  });
}

export function useMissingConnectors(agent: AgentRecord | undefined): readonly MissingConnector[] {
  const { connectors, status } = useConnectors();
  return agent && status === "ready" ? missingConnectors(agent, connectors) : [];
}
