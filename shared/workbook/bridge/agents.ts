/** Messages between the host and a workbook's view while an agent works on the workbook. */
import { z } from "zod";
import { isRecord } from "../../index.ts";
import type { WorkbookFile } from "../file.ts";
import { count, nonEmpty } from "../values.ts";

/** Whether a value is a short text without control characters, as ids and names are. */
export function isXlsxRuntimeIdentity(value: unknown, maxLength = 256): value is string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern searches for control characters.
  return typeof value === "string" && value !== "" && value.length <= maxLength && !/[\u0000-\u001f\u007f]/.test(value);
}

export const xlsxAgentHandshakeSchema = z.object({
  workbookSessionId: nonEmpty,
  rendererEpoch: count,
  revision: count,
  capability: nonEmpty,
});
/** Identifies one start of the agent runtime in a view. The view returns it to confirm that it is ready. */
export type XlsxAgentHandshake = z.infer<typeof xlsxAgentHandshakeSchema>;

/** Requests of the host itself. Their answers don't count as seen by the agent. */
export const XLSX_HOST_REQUESTS = ["describe_view", "remember", "recall"] as const;
export type XlsxHostRequest = (typeof XLSX_HOST_REQUESTS)[number];

export interface XlsxAgentRequestEnvelope {
  readonly requestId: string;
  readonly workbookSessionId: string;
  readonly rendererEpoch: number;
  /** The revision of the workbook for which the request was made. */
  readonly revision: number;
  readonly tool: string;
  readonly input: unknown;
}

export interface XlsxAgentReplyEnvelope {
  readonly requestId: string;
  readonly workbookSessionId: string;
  readonly rendererEpoch: number;
  readonly startRevision: number;
  readonly endRevision: number;
  readonly ok: boolean;
  /** An error can also have a result, with what a write had done before it failed. */
  readonly result?: unknown;
  readonly error?: { readonly code: string; readonly message: string };
  /** The answer lists what the person has changed since the agent last looked. */
  readonly tellsChanges?: boolean;
}

export class XlsxAgentProtocolError extends TypeError {
  override readonly name = "XlsxAgentProtocolError";
  readonly code = "XLSX_AGENT_PROTOCOL_INVALID";
}

function refuse(message: string): never {
  throw new XlsxAgentProtocolError(message);
}

type Fields = Readonly<Record<string, unknown>>;

function fieldsOf(value: unknown, what: "request" | "reply", known: readonly string[]): Fields {
  if (!isRecord(value)) refuse(`${what} envelope must be an object`);
  const unknownKey = Object.keys(value).find((key) => !known.includes(key));
  if (unknownKey !== undefined) refuse(`${what} envelope contains unknown key: ${unknownKey}`);
  return value;
}

function identity(fields: Fields, name: string): string {
  const value = fields[name];
  return isXlsxRuntimeIdentity(value) ? value : refuse(`${name} must be a non-empty printable string`);
}

function revision(fields: Fields, name: string): number {
  const value = fields[name];
  return typeof value === "number" && Number.isSafeInteger(value) && value >= 0
    ? value
    : refuse(`${name} must be a non-negative safe integer`);
}

const REQUEST_KEYS = ["requestId", "workbookSessionId", "rendererEpoch", "revision", "tool", "input"];

export function parseXlsxAgentRequestEnvelope(value: unknown): XlsxAgentRequestEnvelope {
  const fields = fieldsOf(value, "request", REQUEST_KEYS);
  if (!Object.hasOwn(fields, "input") || fields.input === undefined)
    refuse("request envelope requires a defined own input property");
  return {
    requestId: identity(fields, "requestId"),
    workbookSessionId: identity(fields, "workbookSessionId"),
    rendererEpoch: revision(fields, "rendererEpoch"),
    revision: revision(fields, "revision"),
    tool: identity(fields, "tool"),
    input: fields.input,
  };
}

const REPLY_KEYS = [
  "requestId",
  "workbookSessionId",
  "rendererEpoch",
  "startRevision",
  "endRevision",
  "ok",
  "result",
  "error",
  "tellsChanges",
];

function replyError(error: unknown): { code: string; message: string } {
  if (!isRecord(error)) refuse("failed reply requires error");
  const { code, message } = error;
  return typeof code === "string" && code !== "" && typeof message === "string" && message !== ""
    ? { code, message }
    : refuse("reply error must contain code and message");
}

export function parseXlsxAgentReplyEnvelope(value: unknown): XlsxAgentReplyEnvelope {
  const fields = fieldsOf(value, "reply", REPLY_KEYS);
  const common = {
    requestId: identity(fields, "requestId"),
    workbookSessionId: identity(fields, "workbookSessionId"),
    rendererEpoch: revision(fields, "rendererEpoch"),
    startRevision: revision(fields, "startRevision"),
    endRevision: revision(fields, "endRevision"),
  };
  if (common.endRevision < common.startRevision) refuse("reply revision range is invalid");
  const { ok, result, error, tellsChanges } = fields;
  if (typeof ok !== "boolean") refuse("reply ok must be boolean");
  if (ok && error !== undefined) refuse("successful reply cannot contain error");
  return {
    ...common,
    ok,
    ...(result !== undefined && { result }),
    ...(!ok && { error: replyError(error) }),
    ...(tellsChanges === true && { tellsChanges }),
  };
}

/** A write of an agent, which is stored in case the view crashes. */
export interface RecoveryWrite {
  readonly operationId?: string;
  readonly partiallyApplied?: boolean;
  readonly operations: readonly unknown[];
  readonly summary: string;
}

interface WorkbookRecoveryJournal {
  readonly workbookSessionId: string;
  readonly snapshotSha: string;
  readonly liveSha: string;
  readonly rendererEpoch: number;
  readonly sidecarSessionId: string;
  readonly writes: readonly RecoveryWrite[];
}

/** The workbook after it was reopened for a view that had lost its session. */
export type ResyncedWorkbook = WorkbookFile & {
  readonly path: string;
  readonly recoveryArtifactId?: string;
  readonly recoveryJournal?: WorkbookRecoveryJournal;
};

export interface ResyncFailure {
  /** `XLSX_RESYNC_EXTERNAL_MODIFICATION` or `XLSX_RESYNC_FAILED`. */
  readonly code: string;
}
