/** The form for a connector: its values, their validation, and the requests that result from them. */
import {
  type ConfigItem,
  type ConnectorTransport,
  MCP_CONNECTOR_LIMITS as LIMITS,
  type McpConnector,
  type McpConnectorInput,
  type McpConnectorPatch,
  splitArgumentText,
  splitCommandLine,
  MCP_CONNECTOR_ERROR_MESSAGES as TEXTS,
} from "../../../../shared/conversation/index.ts";
import { compact, isSameJson } from "../../../../shared/index.ts";
import { t } from "./texts.ts";

const DEFAULT_TIMEOUT_MS = 60_000;

export interface ConfigRow {
  readonly rowId: string;
  readonly key: string;
  readonly value: string;
  readonly sensitive: boolean;
  /** The key for which the backend has a secret value. The value itself is never sent to the page. */
  readonly storedKey?: string;
  /** The header has a field of its own in the form. */
  readonly isToken?: boolean;
}

export interface ConnectorValues {
  readonly name: string;
  readonly description: string;
  readonly transport: ConnectorTransport;
  readonly url: string;
  readonly command: string;
  /** The program's arguments, one per line or all in one line. */
  readonly args: string;
  readonly env: readonly ConfigRow[];
  readonly headers: readonly ConfigRow[];
  /** The timeout in seconds. Empty for the default. */
  readonly timeout: string;
}

/** An empty row. It is marked as secret, because most values are keys and tokens. */
export function emptyRow(): ConfigRow {
  return { rowId: crypto.randomUUID(), key: "", value: "", sensitive: true };
}

function rowOf({ key, value, sensitive }: ConfigItem): ConfigRow {
  return { ...emptyRow(), key, value: value ?? "", sensitive, ...(value === undefined && { storedKey: key }) };
}

/** The header in which most servers expect a token. */
const TOKEN_HEADER = "Authorization";

function headerRowOf(header: ConfigItem): ConfigRow {
  const isToken = header.value === undefined && header.key.toLowerCase() === TOKEN_HEADER.toLowerCase();
  return { ...rowOf(header), ...(isToken && { isToken }) };
}

export function tokenIn(headers: readonly ConfigRow[]): ConfigRow | undefined {
  return headers.find(({ isToken }) => isToken);
}

/** Sets the token. An empty value keeps a stored token. */
export function withToken(headers: readonly ConfigRow[], value: string): readonly ConfigRow[] {
  const before = tokenIn(headers);
  if (value === "" && before?.storedKey === undefined) return headers.filter((row) => row !== before);
  if (before) return headers.with(headers.indexOf(before), { ...before, value });
  return [{ ...emptyRow(), key: TOKEN_HEADER, value, isToken: true }, ...headers];
}

/** The header's value for a token, with its scheme unless the person has pasted that, too. */
function headerOfToken(value: string): string {
  const token = value.trim();
  return token === "" || /\s/.test(token) ? token : `Bearer ${token}`;
}

export function initialValues(connector?: McpConnector): ConnectorValues {
  const timeoutMs = connector?.timeoutMs ?? DEFAULT_TIMEOUT_MS;
  return {
    name: connector?.name ?? "",
    description: connector?.description ?? "",
    transport: connector?.transport ?? "stdio",
    url: connector?.url ?? "",
    command: connector?.command ?? "",
    args: connector?.args.map(asLine).join("\n") ?? "",
    env: connector?.env.map(rowOf) ?? [],
    headers: connector?.headers.map(headerRowOf) ?? [],
    timeout: timeoutMs === DEFAULT_TIMEOUT_MS ? "" : String(timeoutMs / 1000),
  };
}

/** Matches lines that always hold several arguments: an option with its value, or quoted text. */
const HOLDS_SEVERAL = /^(-[^\s=]*\s|["'])/;

/** A single line holds all arguments, as on a command line. Of several lines, each is an argument that can have blanks. */
function argsIn(text: string): string[] {
  const lines = text
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
  return lines.flatMap((line) => {
    if (HOLDS_SEVERAL.test(line)) return splitArgumentText(line);
    if (lines.length > 1) return line;
    const { command, args } = splitCommandLine(line);
    return [command, ...args];
  });
}

/** Adds quotes to an argument that would otherwise be split at its spaces. */
function asLine(arg: string): string {
  const quote = arg.includes('"') ? "'" : '"';
  return argsIn(arg)[0] === arg ? arg : quote + arg + quote;
}

function programIn(values: ConnectorValues) {
  const { command, args } = splitCommandLine(values.command);
  return { command, args: [...args, ...argsIn(values.args)] };
}

function itemsIn(rows: readonly ConfigRow[]): ConfigItem[] {
  return rows
    .filter(({ key }) => key.trim())
    .map(({ key, value, sensitive, storedKey, isToken }) => {
      // A stored value is kept only under its old name. For a new name, the backend asks for the value again.
      const isKept = storedKey !== undefined && value === "";
      return { key: key.trim(), ...(!isKept && { value: isToken ? headerOfToken(value) : value }), sensitive };
    });
}

/** The first problem of the form as a sentence, if there is one. */
export function validateConnectorForm(values: ConnectorValues): string | undefined {
  const name = values.name.trim();
  const url = values.url.trim();
  const isLocal = values.transport === "stdio";
  const { command, args } = isLocal ? programIn(values) : { command: "", args: [] };
  if (!name) return t.nameMissing();
  if (!isLocal && !url) return t.urlMissing();
  if (isLocal && !command) return t.commandMissing();
  if ([...name].length > LIMITS.nameMaxLength) return TEXTS.nameLengthInvalid;
  if (!isLocal && url.length > LIMITS.urlMaxLength) return TEXTS.urlTooLong;
  if (isLocal && command.length > LIMITS.commandMaxLength) return TEXTS.commandTooLong;
  if (args.length > LIMITS.argsMaxCount) return TEXTS.argsTooMany;
  if (args.some((arg) => arg.length > LIMITS.argMaxLength)) return TEXTS.argTooLong;
  const items = itemsIn(isLocal ? values.env : values.headers);
  if (items.length > LIMITS.configItemsMaxCount) return TEXTS.fieldItemsTooMany(isLocal ? "环境变量" : "Headers");
  const timeout = Number(values.timeout);
  if (values.timeout !== "" && !(timeout >= 1 && timeout <= 1800)) return t.timeoutInvalid();
  return isLocal ? undefined : problemWithHeaders(values.headers);
}

function problemWithHeaders(rows: readonly ConfigRow[]): string | undefined {
  const filled = rows
    .map(({ key, value, storedKey }) => ({ key: key.trim(), hasValue: value.trim() !== "" || storedKey !== undefined }))
    .filter(({ key, hasValue }) => key || hasValue);
  if (filled.some(({ key, hasValue }) => !key || !hasValue)) return t.headerIncomplete();
  const twice = filled.find(({ key }, at) => filled.findIndex((other) => other.key === key) < at);
  return twice && t.headerTwice({ key: twice.key });
}

export function buildConnectorInput(values: ConnectorValues): McpConnectorInput {
  const { transport } = values;
  const common = {
    name: values.name.trim(),
    description: values.description.trim() || null,
    transport,
    timeoutMs: values.timeout === "" ? DEFAULT_TIMEOUT_MS : Math.round(Number(values.timeout) * 1000),
  };
  const itemsOf = (rows: readonly ConfigRow[]) => {
    const items = itemsIn(rows);
    return items.length > 0 ? items : undefined;
  };
  return compact(
    transport === "stdio"
      ? { ...common, ...programIn(values), env: itemsOf(values.env) }
      : { ...common, url: values.url.trim(), headers: itemsOf(values.headers) },
  );
}

/** The values that differ from the connector as it was loaded. */
export function buildConnectorPatch(values: ConnectorValues, before: McpConnector): McpConnectorPatch {
  const { transport, ...after } = buildConnectorInput(values);
  const reach = transport === "stdio" ? { env: itemsIn(values.env) } : { headers: itemsIn(values.headers) };
  const wanted: McpConnectorPatch = { ...after, ...reach };
  const isSame = (key: keyof typeof wanted & keyof McpConnector) => isSameJson(wanted[key], before[key]);
  const isMoved = transport !== before.transport;
  const common = ["name", "description", "timeoutMs"] as const;
  const ofTransport = ["command", "args", "env", "url", "headers"] as const;
  for (const key of isMoved ? common : [...common, ...ofTransport]) if (isSame(key)) delete wanted[key];
  return isMoved ? { transport, ...wanted } : wanted;
}
