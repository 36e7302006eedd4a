import { create } from "zustand";
import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { onSocketEvent, registerReconnectCallback } from "../../socket/index.ts";

interface ConnectorList {
  /** Oldest first. */
  readonly connectors: readonly McpConnector[];
  readonly status: "loading" | "ready" | "failed";
}

export const useConnectors = create<ConnectorList>(() => ({ connectors: [], status: "loading" }));

/** Counts answers and events, the later of which holds. */
let latest = 0;

function show(connectors: readonly McpConnector[]): void {
  latest++;
  useConnectors.setState({ connectors, status: "ready" });
}

export async function loadConnectors(): Promise<void> {
  const own = ++latest;
  try {
    const connectors = await callBackend("connectors");
    if (own === latest) show(connectors);
  } catch {
    if (own === latest && useConnectors.getState().status !== "ready") useConnectors.setState({ status: "failed" });
  }
}

/** The backend tells of every change, those of connections included. */
export function followConnectors(): () => void {
  const stops = [
    onSocketEvent("connectors_changed", ({ connectors }) => show(connectors)),
    registerReconnectCallback(() => {
      if (useConnectors.getState().status !== "loading") void loadConnectors();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

export function showChanged(changed: McpConnector): void {
  const { connectors } = useConnectors.getState();
  const isKnown = connectors.some(({ id }) => id === changed.id);
  show(isKnown ? connectors.map((one) => (one.id === changed.id ? changed : one)) : [...connectors, changed]);
}

/** Until the backend has answered. */
export function mark(id: string, change: Partial<McpConnector>): void {
  const connector = useConnectors.getState().connectors.find((one) => one.id === id);
  if (connector) showChanged({ ...connector, ...change });
}
