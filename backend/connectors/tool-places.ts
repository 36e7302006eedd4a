/** Identifies connectors' tools for the permissions that people give. */
import type { ConnectorTool } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { allConnectors } from "./records.ts";
import { shortenedTo } from "./tool-definitions.ts";

const PREFIX = "connector:";
const MAX_NAME_LENGTH = 80;

export function placeOfConnector(connectorId: string): string {
  return `${PREFIX}${connectorId}`;
}

/**
 * The place that represents a tool in permissions. It looks like a single name in a folder, whatever the server calls
 * the tool.
 */
export function placeOfTool(connectorId: string, tool: string): string {
  return `${placeOfConnector(connectorId)}:${encodeURIComponent(tool)}`;
}

/** A tool's name as a single short line, so that a server can't change the question to people. */
export function shownName(tool: string): string {
  return shortenedTo(tool.replace(/[\s\p{C}]+/gu, " "), MAX_NAME_LENGTH);
}

/** A tool's name for people in a reply: the title that its server gives it, or else its name in words. */
export function toolInWords(connector: string, { name, title }: Pick<ConnectorTool, "name" | "title">): string {
  return `${connector} · ${shownName(title ?? name.replace(/[_-]+/g, " "))}`;
}

/** The tool of a connector for a place, with its name for people. */
export function connectorToolAt(backend: Backend, place: string): string {
  const [, id, tool = ""] = place.split(":");
  const name = allConnectors(backend).find((connector) => connector.id === id)?.name ?? "";
  return `${name} · ${shownName(decodeURIComponent(tool))}`;
}

/** Deletes the permissions for a connector if its server has changed, since they were given for another one. */
export function deletePermissionsFor({ store }: Backend, connectorId: string): void {
  store.run("DELETE FROM grants WHERE substr(place, 1, length(?1)) = ?1", `${placeOfConnector(connectorId)}:`);
}
