/** Checks a connector's settings. Each invalid one gives a sentence for people. */
import {
  type ConfigItem,
  MCP_CONNECTOR_LIMITS as LIMITS,
  MCP_CONNECTOR_ERROR_MESSAGES as TEXTS,
} from "../../shared/conversation/index.ts";
import { errorMessage } from "../../shared/index.ts";
import { refuse } from "../base/index.ts";
import type { StoredConnector } from "./records.ts";
import { checkAddress } from "./remote-fetch.ts";

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is looked for.
const CONTROL_CHARACTER = /[\x00-\x1f\x7f]/;
// biome-ignore lint/suspicious/noControlCharactersInRegex: likewise. A description may have several lines.
const CONTROL_BUT_LINE_END = /[\x00-\x08\x0b\x0c\x0e-\x1f\x7f]/;
const HEADER_NAME = /^[!#$%&'*+\-.^_`|~\dA-Za-z]+$/;

export function checkConnector(connector: StoredConnector): void {
  const error = problemWith(connector);
  if (error) refuse("CONNECTOR_INVALID", { error });
}

function problemWith(connector: StoredConnector): string | undefined {
  const { name, description, timeoutMs } = connector;
  const length = [...name].length;
  if (length < 1 || length > LIMITS.nameMaxLength) return TEXTS.nameLengthInvalid;
  if (CONTROL_CHARACTER.test(name)) return TEXTS.nameContainsControlCharacter;
  if (description && [...description].length > LIMITS.descriptionMaxLength) return TEXTS.descriptionTooLong;
  if (description && CONTROL_BUT_LINE_END.test(description)) return TEXTS.descriptionContainsControlCharacter;
  if (!Number.isFinite(timeoutMs)) return TEXTS.notFinite;
  if (timeoutMs < LIMITS.timeoutMsMin) return TEXTS.valueTooSmall;
  if (timeoutMs > LIMITS.timeoutMsMax) return TEXTS.valueTooBig;
  return connector.transport === "stdio" ? problemWithProgram(connector) : problemWithServer(connector);
}

function problemWithProgram({ command, args, env, url, headers }: StoredConnector): string | undefined {
  if (url || headers.length > 0) return TEXTS.stdioDoesNotAcceptRemoteFields;
  if (!command) return TEXTS.stdioRequiresCommand;
  if (command.length > LIMITS.commandMaxLength) return TEXTS.commandTooLong;
  if (args.length > LIMITS.argsMaxCount) return TEXTS.argsTooMany;
  if (args.some((arg) => arg.length > LIMITS.argMaxLength)) return TEXTS.argTooLong;
  if ([command, ...args].some((word) => word.includes("\0"))) return TEXTS.invalidString;
  return (
    problemWithItems(env, "环境变量", ({ key }) => key) ??
    (env.some(({ key }) => !key || /[=\0]/.test(key)) ? TEXTS.environmentKeyInvalid : undefined) ??
    (env.some(({ value }) => value?.includes("\0")) ? TEXTS.environmentValueContainsNul : undefined)
  );
}

function problemWithServer({ transport, command, args, env, url, headers }: StoredConnector): string | undefined {
  if (command || args.length > 0 || env.length > 0) return TEXTS.remoteTransportDoesNotAcceptStdioFields(transport);
  if (!url) return TEXTS.transportRequiresUrl(transport);
  if (url.length > LIMITS.urlMaxLength) return TEXTS.urlTooLong;
  try {
    checkAddress(url);
  } catch (error) {
    return errorMessage(error);
  }
  return (
    problemWithItems(headers, "Headers", ({ key }) => key.toLowerCase()) ??
    (headers.some(({ key }) => !HEADER_NAME.test(key)) ? TEXTS.headerKeyInvalid : undefined) ??
    (headers.some(({ value }) => /[\r\n\0]/.test(value ?? "")) ? TEXTS.headerValueContainsNewline : undefined)
  );
}

function problemWithItems(
  items: readonly ConfigItem[],
  field: string,
  identityOf: (item: ConfigItem) => string,
): string | undefined {
  if (items.length > LIMITS.configItemsMaxCount) return TEXTS.fieldItemsTooMany(field);
  if (items.some(({ key }) => key.length > LIMITS.configKeyMaxLength)) return TEXTS.fieldKeyTooLong(field);
  if (items.some(({ value = "" }) => value.length > LIMITS.configValueMaxLength)) return TEXTS.fieldValueTooLong(field);
  if (new Set(items.map(identityOf)).size < items.length) return TEXTS.fieldKeysMustBeUnique(field);
  return undefined;
}
