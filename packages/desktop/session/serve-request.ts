/** Handles a page's request according to the rules of its session. */
import type { Protocol } from "devtools-protocol";
import type { PausedRequest } from "../browser/paused-request.ts";
import { isWebAddress, type PageAddresses, schemeOf, schemeOrigin } from "./addresses.ts";
import { type Answer, answerFromDisk } from "./page-files.ts";
import type { PageRequest, ResourceType, SessionRules } from "./view-session.ts";

const POLICY = "Content-Security-Policy";

interface Requester {
  readonly pageId: number;
  readonly rules: SessionRules;
  readonly addresses: PageAddresses;
  /** The folder from which page files can be loaded. Undefined if the document can't load any. */
  readonly filesRoot: string | undefined;
  readonly isMainFrame: boolean;
}

/** Why a request got no response. */
export type RequestFailure = Protocol.Network.ErrorReason;

const RESOURCE_TYPES: Partial<Record<Protocol.Network.ResourceType, ResourceType>> = {
  Document: "subFrame",
  Stylesheet: "stylesheet",
  Script: "script",
  Image: "image",
  Font: "font",
  Media: "media",
  XHR: "xhr",
  Fetch: "xhr",
  EventSource: "xhr",
};

/**
 * The size of a piece of a video or sound. Players request the next one themselves, so that other messages aren't
 * delayed too long.
 */
const MEDIA_PIECE_BYTES = 4 * 2 ** 20;
/**
 * The maximum size of a body. The browser closes the pipe for a message of 100 MB, and a body is a third larger when it
 * is sent.
 */
const MAX_BODY_BYTES = 64 * 2 ** 20;

export async function serveRequest(paused: PausedRequest, requester: Requester): Promise<RequestFailure | undefined> {
  const serve = paused.isAnswered ? passResponse : decideRequest;
  const failure = await serve(paused, requester).catch((): RequestFailure => "Failed");
  if (failure) paused.fail(failure);
  return failure ?? paused.details.responseErrorReason;
}

async function decideRequest(paused: PausedRequest, requester: Requester): Promise<RequestFailure | undefined> {
  const { rules, addresses } = requester;
  if (!isWebAddress(paused.url)) {
    const served = rules.schemes.has(schemeOf(paused.url)) ? addresses.forBrowser(paused.url) : undefined;
    if (served === undefined) return "BlockedByClient";
    paused.answer(302, [["Location", served]]);
    return undefined;
  }
  const request = describe(paused, requester);
  const decision = (await rules.filterRequest?.(request)) ?? { action: "continue" };
  if (decision.action === "cancel") return "BlockedByClient";
  if (decision.action === "continue" && isWebAddress(request.url)) {
    const pauseAgain = request.resourceType === "mainFrame" || rules.filterResponseHeaders !== undefined;
    paused.proceed({ headers: decision.headers && [...decision.headers], pauseAgain });
    return undefined;
  }
  const isDecided = decision.action === "answer";
  const local = await (isDecided ? contentOf(decision.response) : answerLocally(paused, request, requester));
  if (!local) return "Failed";
  return answer(paused, local.status, finalHeaders(local.headers, request, rules), local.body);
}

async function contentOf(response: Response): Promise<Answer> {
  const { status, headers } = response;
  return { status, headers, body: new Uint8Array(await response.arrayBuffer()) };
}

async function answerLocally(paused: PausedRequest, request: PageRequest, requester: Requester) {
  const { url, method, resourceType, pageId } = request;
  const headers = new Headers(request.headers);
  const openRange = resourceType === "media" ? /^bytes=(\d+)-$/.exec(headers.get("Range") ?? "") : null;
  if (openRange) headers.set("Range", `${openRange[0]}${Number(openRange[1]) + MEDIA_PIECE_BYTES - 1}`);
  if (schemeOf(url) === "file") {
    const { filesRoot } = requester;
    return filesRoot === undefined ? undefined : answerFromDisk(filesRoot, url, headers.get("Range"));
  }
  const pieces = paused.details.request.postDataEntries?.map(({ bytes }) => Buffer.from(bytes ?? "", "base64"));
  const body = pieces ? Buffer.concat(pieces) : null;
  const handler = requester.rules.schemes.get(schemeOf(url));
  return handler && contentOf(await handler(new Request(url, { method, headers, body }), pageId));
}

/** Handles the second pause of a request, after the answer from the network. */
async function passResponse(paused: PausedRequest, requester: Requester): Promise<RequestFailure | undefined> {
  const { responseStatusCode: status, resourceType } = paused.details;
  // Header values are bytes, and `Headers` has a character for each.
  const original = new Headers(paused.responseHeaders.map(([name, value]) => [name, recode(value, "utf8", "latin1")]));
  const final = status === undefined ? original : finalHeaders(original, describe(paused, requester), requester.rules);
  const headers = [...final].map(([name, value]) => [name, recode(value, "latin1", "utf8")] as const);
  if (status === undefined || JSON.stringify([...final]) === JSON.stringify([...original])) paused.proceed();
  else if (resourceType !== "Document" || paused.redirectUrl) paused.proceedWithResponseHeaders(status, headers);
  else {
    // The browser has already read the policy headers of a document, so changing them requires a completely new answer.
    const decoded = headers.filter(([name]) => name !== "content-encoding" && name !== "content-length");
    return answer(paused, status, decoded, await paused.responseBody());
  }
  return undefined;
}

function answer(paused: PausedRequest, status: number, headers: Iterable<readonly [string, string]>, body: Uint8Array) {
  if (body.byteLength > MAX_BODY_BYTES) return "Failed";
  paused.answer(status, [...headers], body);
  return undefined;
}

function finalHeaders(original: Headers, request: PageRequest, rules: SessionRules): Headers {
  const headers = new Headers(original);
  rules.filterResponseHeaders?.(headers, request);
  admitSchemeOrigins(headers, rules.schemes.keys());
  if (request.resourceType === "mainFrame") liftFramingBan(headers);
  return headers;
}

function describe({ details }: PausedRequest, { pageId, addresses, isMainFrame }: Requester): PageRequest {
  const type = RESOURCE_TYPES[details.resourceType] ?? "other";
  return {
    pageId,
    url: addresses.forProgram(details.request.url),
    method: details.request.method,
    resourceType: type === "subFrame" && isMainFrame ? "mainFrame" : type,
    headers: new Headers(details.request.headers),
  };
}

function recode(text: string, from: BufferEncoding, to: BufferEncoding): string {
  return Buffer.from(text, from).toString(to);
}

/**
 * Changes the policy headers of a page in a view so that they have the same effect as in a separate window. For the
 * browser, the view is a frame, but no other site has embedded the page.
 */
function liftFramingBan(headers: Headers): void {
  headers.delete("X-Frame-Options");
  rewritePolicy(headers, (words) => (words[0]?.toLowerCase() === "frame-ancestors" ? [] : words));
}

/** Extends policies that allow a private scheme by the origin under which the scheme is served. */
function admitSchemeOrigins(headers: Headers, schemes: Iterable<string>): void {
  for (const scheme of schemes) {
    rewritePolicy(headers, (words) => (words.includes(`${scheme}:`) ? [...words, schemeOrigin(scheme)] : words));
  }
}

/**
 * Changes policies. They are separated by commas, and their directives by semicolons. If nothing changes, the text is
 * kept.
 */
function rewritePolicy(headers: Headers, rewrite: (words: readonly string[]) => readonly string[]): void {
  const rewritten = headers.get(POLICY)?.replace(/[^;,]+/g, (directive) => {
    const words = directive.trim().split(/\s+/);
    const changed = rewrite(words);
    return changed === words ? directive : ` ${changed.join(" ")}`;
  });
  if (rewritten !== undefined) headers.set(POLICY, rewritten);
}
