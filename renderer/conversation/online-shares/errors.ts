/** The reasons why something couldn't be published, worded for people. */
import type { CreatedShare } from "../../../shared/conversation/index.ts";
import { errorMessage, isRecord } from "../../../shared/index.ts";
import { t } from "./texts.ts";

export class ShareError extends Error {}

/** The page was refused in its review, or has been taken down. */
export class ShareOfflineError extends ShareError {
  constructor() {
    super(t.refused());
  }
}

/** It is unknown whether the page was created. */
export class ShareUnavailableError extends Error {
  constructor(options?: ErrorOptions) {
    super(t.unavailable(), options);
  }
}

/** The page was created, but it is unknown whether it has gone online. */
export class SharePendingError extends Error {
  readonly created: CreatedShare;
  readonly accountKey: string;

  constructor(created: CreatedShare, accountKey: string, cause: unknown) {
    super(errorMessage(cause), { cause });
    this.created = created;
    this.accountKey = accountKey;
  }
}

/** Refusals with this code contain a sentence for people. */
const EXPLAINED = "Drosset.08052225";

const TEXTS: Readonly<Record<string, () => string>> = {
  THREAD_NOT_FOUND: t.noThread,
  ACCESS_DENIED: t.forbidden,
  AUTHENTICATION_REQUIRED: t.signedOut,
  INVALID_SHARE_REQUEST: t.invalid,
  NO_CONTENT_SELECTED: t.nothingPicked,
  ARTIFACT_NOT_IN_THREAD: t.foreignFile,
  ARTIFACT_NOT_SHAREABLE: t.unfitFile,
  SHARE_WORKSPACE_UNAVAILABLE: t.noFolder,
  SHARE_CONVERSATION_TOO_LARGE: t.tooLarge,
  TOO_MANY_SHARE_FILES: t.tooManyFiles,
  TOO_MANY_SHARE_MESSAGES: t.tooManyMessages,
};

const TEXTS_BY_STATUS: Readonly<Record<number, () => string>> = {
  400: t.invalid,
  401: t.signedOut,
  403: t.forbidden,
  409: t.conflict,
  429: t.tooOften,
};

export function toShareError(status: number, answer: unknown): ShareError {
  const { error: code, message, cloud_status: cloudStatus } = isRecord(answer) ? answer : {};
  if (code === EXPLAINED && typeof message === "string" && message.trim()) return new ShareError(message);
  if (typeof code !== "string" || !code) return new ShareError(TEXTS_BY_STATUS[status]?.() ?? t.failedWith({ status }));
  if (code === "SHARE_CLOUD_ERROR" && typeof cloudStatus === "number")
    return new ShareError(t.cloudFailed({ code, status: cloudStatus }));
  return new ShareError(Object.hasOwn(TEXTS, code) ? TEXTS[code]?.() : code);
}
