/** Reads the configurations of MCP servers that people exchange, in the JSON format that many clients use. */
import { z } from "zod";
import {
  type ConfigItem,
  MCP_CONNECTOR_LIMITS as LIMITS,
  type McpConnectorInput,
  splitCommandLine,
  MCP_CONNECTOR_ERROR_MESSAGES as TEXTS,
} from "../../shared/conversation/index.ts";
import { isRecord } from "../../shared/index.ts";
import { refuse } from "../base/index.ts";
import { isCredential } from "./credentials.ts";

/** A text. Some configurations have numbers or booleans instead. */
const Word = z.union([z.string(), z.number(), z.boolean()]).transform(String);

const ServerSchema = z.object({
  description: z.string().optional(),
  command: z.string().optional(),
  args: z.array(Word).optional(),
  env: z.record(z.string(), Word).optional(),
  url: z.string().optional(),
  serverUrl: z.string().optional(),
  headers: z.record(z.string(), Word).optional(),
});

function itemsOf(values: Readonly<Record<string, string>> = {}): ConfigItem[] {
  return Object.entries(values).map(([key, value]) => ({ key: key.trim(), value, sensitive: isCredential(key) }));
}

export function connectorsIn(config: string): McpConnectorInput[] {
  if (!config.trim()) fail(TEXTS.bulkImportConfigRequired);
  if (config.length > LIMITS.jsonConfigMaxChars) fail(TEXTS.jsonBodyTooLarge);
  const servers = Object.entries(serversIn(parsed(config)));
  if (servers.length === 0) fail(TEXTS.bulkImportNoServers);
  if (servers.length > LIMITS.bulkImportMaxServers) fail(TEXTS.bulkImportTooManyServers(LIMITS.bulkImportMaxServers));
  return servers.map(([name, server]) => inputOf(name, server));
}

function parsed(config: string): unknown {
  try {
    return JSON.parse(config);
  } catch {
    return fail(TEXTS.bulkImportConfigParseError);
  }
}

/** Finds the servers in a configuration. Some lack the outer key, or name it after their own program. */
function serversIn(config: unknown): Record<string, unknown> {
  if (!isRecord(config)) return fail(TEXTS.bulkImportNoServers);
  const named = config.mcpServers ?? config.servers;
  if (isRecord(named)) return named;
  const isServer = (value: unknown) => isRecord(value) && ("command" in value || "url" in value);
  return Object.values(config).every(isServer) ? config : {};
}

function inputOf(name: string, server: unknown): McpConnectorInput {
  const checked = ServerSchema.safeParse(server);
  if (!checked.success) return fail(`${name}：${TEXTS.requestValidationFailed}`);
  const { description = null, command, args, env, url, serverUrl = url, headers } = checked.data;
  const about = { name: name.trim(), description };
  if (command === undefined && serverUrl !== undefined)
    return { ...about, transport: "http", url: serverUrl, headers: itemsOf(headers) };
  const program = splitCommandLine(command ?? "");
  return {
    ...about,
    transport: "stdio",
    command: program.command,
    args: [...program.args, ...(args ?? [])],
    env: itemsOf(env),
  };
}

function fail(error: string): never {
  return refuse("CONNECTOR_INVALID", { error });
}
