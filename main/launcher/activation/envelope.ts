/**
 * A launch's request to open presentations. It may arrive in two ways, and its id ensures that it is handled only once.
 */
import { randomUUID } from "node:crypto";
import { isOneOf, isPlainRecord } from "../../../shared/index.ts";
import { MAX_DOCUMENTS_A_LAUNCH } from "../../base/index.ts";

const SOURCES = ["argv", "second-instance", "open-file", "relay"] as const;
const MAX_PATH_LENGTH = 16_384;
export const MAX_AGE_MS = 600_000;
export const ENVELOPE_ID = /^[0-9a-f]{8}-[0-9a-f-]{27,40}$/i;

export interface OpenDocumentActivation {
  readonly version: 2;
  readonly id: string;
  readonly createdAt: number;
  readonly kind: "open-document";
  readonly paths: readonly string[];
  readonly source: (typeof SOURCES)[number];
}

/** Creates an envelope. Undefined if there are no paths. */
export function createEnvelope(
  paths: readonly string[],
  id: string = randomUUID(),
): OpenDocumentActivation | undefined {
  if (paths.length === 0) return undefined;
  return { version: 2, id, createdAt: Date.now(), kind: "open-document", paths, source: "argv" };
}

/** Reads the data that a second launch sends with its request for the lock. This accepts incomplete envelopes. */
export function readPptxActivationData(data: unknown): Pick<OpenDocumentActivation, "id" | "paths"> | undefined {
  if (!isPlainRecord(data) || data.version !== 2 || data.kind !== "open-document") return undefined;
  const { id, paths } = data;
  const isList = Array.isArray(paths) && paths.every((path) => typeof path === "string");
  return isList && typeof id === "string" ? { id, paths } : undefined;
}

/** Validates an envelope strictly, before it is written to the spool and after it is read. */
export function parseEnvelope(value: unknown, now = Date.now()): OpenDocumentActivation | undefined {
  const request = readPptxActivationData(value);
  if (!request || !isPlainRecord(value)) return undefined;
  const { id, paths } = request;
  const { createdAt, source } = value;
  const isFresh =
    typeof createdAt === "number" && Number.isSafeInteger(createdAt) && Math.abs(now - createdAt) <= MAX_AGE_MS;
  const namesDecks =
    paths.length > 0 &&
    paths.length <= MAX_DOCUMENTS_A_LAUNCH &&
    paths.every((path) => path.length <= MAX_PATH_LENGTH && /\.pptx$/i.test(path));
  if (!ENVELOPE_ID.test(id) || !isFresh || !namesDecks || !isOneOf(source, SOURCES)) return undefined;
  return { version: 2, id, createdAt, kind: "open-document", paths: [...paths], source };
}
