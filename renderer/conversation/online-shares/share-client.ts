/** Publishes messages and files as a web page. The cloud reviews each page before it goes online. */
import {
  type CreatedShare,
  CreatedShareSchema,
  MiniProgramCodeSchema,
  ROUTES,
  type RouteInput,
  type RouteName,
  routeBody,
  routePath,
  SHARE_STATUSES,
} from "../../../shared/conversation/index.ts";
import { isOneOf, isRecord, pause } from "../../../shared/index.ts";
import { apiFetch, useIdentity } from "../backend-access/index.ts";
import { ShareError, ShareOfflineError, SharePendingError, ShareUnavailableError, toShareError } from "./errors.ts";
import { t } from "./texts.ts";

const MAX_LOOKS = 30;
const LOOK_INTERVAL_MS = 2000;
const SHARE_ID = /^[A-Za-z\d]{25}$/;

export interface ShareRequest {
  readonly threadId: string;
  readonly messageIds?: readonly string[];
  readonly artifactPaths?: readonly string[];
  readonly displayName?: string;
}

export interface ShareResult {
  readonly success: true;
  readonly shareId: string;
  readonly shareUrl: string;
  readonly content: unknown;
}

/**
 * Sends a request. The cloud words its refusals in a form of its own, so answers are read here and not by
 * `callBackend`.
 */
function request<Name extends RouteName>(name: Name, input: RouteInput<Name>, signal?: AbortSignal): Promise<Response> {
  const { method } = ROUTES[name];
  return apiFetch(routePath(name, input), { method, ...routeBody(name, input.body), ...(signal && { signal }) });
}

const jsonOf = (answer: Response): Promise<unknown> => answer.json().catch(() => undefined);
const accountKey = () => useIdentity.getState().userId;

function checkAccount(key: string): void {
  if (accountKey() !== key) throw new ShareError(t.otherAccount());
}

/** Creates a share. If its review takes long, this doesn't wait for it, and the link works later. */
export async function createShare(share: ShareRequest, signal: AbortSignal): Promise<ShareResult> {
  signal.throwIfAborted();
  const key = accountKey();
  const { threadId, messageIds = [], artifactPaths = [], displayName } = share;
  const body = {
    thread_id: threadId,
    message_ids: [...messageIds],
    artifact_paths: [...artifactPaths],
    ...(displayName && { title: displayName }),
  };
  const answer = await request("createShare", { body }, signal).catch((cause) => {
    signal.throwIfAborted();
    throw new ShareUnavailableError({ cause });
  });
  if (answer.status >= 500) throw new ShareUnavailableError();
  if (answer.status !== 201) throw toShareError(answer.status, await jsonOf(answer));
  const created = CreatedShareSchema.safeParse(await jsonOf(answer)).data;
  signal.throwIfAborted();
  if (!created) throw new ShareUnavailableError();
  return finishShareCreation(created, key, signal);
}

/**
 * Waits until a share is online. `key` is the account that has created it. If another one has signed in since, that
 * account isn't told about the share.
 */
export async function finishShareCreation(
  created: CreatedShare,
  key: string,
  signal: AbortSignal,
): Promise<ShareResult> {
  signal.throwIfAborted();
  checkAccount(key);
  try {
    await waitForShareOnline(created.share_id, created.status, signal);
  } catch (error) {
    signal.throwIfAborted();
    checkAccount(key);
    throw error instanceof ShareError ? error : new SharePendingError(created, key, error);
  }
  signal.throwIfAborted();
  checkAccount(key);
  return { success: true, shareId: created.share_id, shareUrl: created.share_url, content: created.content };
}

async function waitForShareOnline(id: string, first: string | undefined, signal: AbortSignal): Promise<void> {
  let status = first;
  for (let looks = 0; looks < MAX_LOOKS; looks++) {
    signal.throwIfAborted();
    if (isOnline(status)) return;
    if (status !== undefined) await pause(LOOK_INTERVAL_MS, signal);
    signal.throwIfAborted();
    status = await readStatus(id, signal);
  }
  isOnline(status);
}

/** Whether a share is online. Throws if it never will be. */
function isOnline(status: string | undefined): boolean {
  if (status === "offline" || status === "deleted") throw new ShareOfflineError();
  if (status !== undefined && !isOneOf(status, SHARE_STATUSES)) throw new ShareError(t.unknownStatus());
  return status === "online";
}

async function readStatus(id: string, signal: AbortSignal): Promise<string> {
  const answer = await request("shareStatus", { params: { id } }, signal);
  const { status } = answer;
  if (status >= 500 || status === 408 || status === 429) throw new Error(t.statusFailed());
  if (!answer.ok) throw new ShareError(t.statusFailedWith({ status }));
  const body = await jsonOf(answer);
  if (!isRecord(body)) throw new ShareError(t.badStatus());
  return typeof body.status === "string" ? body.status : "";
}

/** The code for a mini program that opens the share, as the data address of a PNG. */
export async function requestShareMiniProgramCode(id: string, signal?: AbortSignal): Promise<string> {
  if (!SHARE_ID.test(id)) throw new Error(t.badId());
  const body = { qrcode: true, url_link: false } as const;
  const answer = await request("shareMiniProgramCode", { params: { id }, body }, signal);
  if (!answer.ok) throw new Error(t.codeFailedWith({ status: answer.status }));
  const code = MiniProgramCodeSchema.safeParse(await jsonOf(answer)).data;
  if (code?.share_id !== id || !/^data:image\/png;base64,[A-Za-z\d+/]+={0,2}$/.test(code.qrcode))
    throw new Error(t.codeFailed());
  return code.qrcode;
}
