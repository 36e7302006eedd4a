/** Sends GET requests to the local services, to find out whether they respond. */
import { readFileSync } from "node:fs";
import { request as httpRequest, type IncomingMessage, type RequestOptions } from "node:http";
import { request as httpsRequest } from "node:https";
import { certificatePath } from "@quorvel/service-host";
import { errorMessage, getOrCreate } from "../../shared/index.ts";
import { appendLog, resolveLumaroUserDataRoot } from "../base/index.ts";

export interface ProbeResult {
  /** Whether the status is 200. */
  readonly ok: boolean;
  readonly status: number;
  readonly body: string;
  /** Why there was no complete response. */
  readonly error?: string;
}

export type Probe = typeof probeGet;

/** Distinguishes our API from another program on its port. */
export const QUORVEL_API_IDENTITY_PATTERN = /quorvel/i;

const LOOPBACK_HOSTS = ["127.0.0.1", "localhost"];
/**
 * How long an unknown server may stay silent before it is given up. The limit is long, since a page whose request is
 * refused while the machine is busy stays broken.
 */
const VOUCHING_LIMIT_MS = 120_000;

export function apiRoute(apiUrl: string, route: "/health" | "/health/ready"): string {
  return apiUrl.replace(/\/+$/, "") + route;
}

/**
 * Sends a request and returns the result. Never fails. The time limit covers everything from the name look-up to the
 * last byte.
 */
export async function probeGet(url: string, timeoutMs: number, signal?: AbortSignal): Promise<ProbeResult> {
  const limit = new AbortController();
  const cancel = () => limit.abort("probe cancelled");
  const timer = setTimeout(() => limit.abort(`timeout after ${timeoutMs}ms`), timeoutMs);
  signal?.addEventListener("abort", cancel);
  if (signal?.aborted) cancel();
  try {
    limit.signal.throwIfAborted();
    return await requestService(new URL(url), limit.signal);
  } catch (failure) {
    const error = errorMessage(limit.signal.aborted ? limit.signal.reason : failure);
    if (!signal?.aborted) appendLog(`[services] probeGet ${url.split("?")[0]} failed: ${error}`, "WARN", "services");
    return { ok: false, status: 0, body: "", error };
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", cancel);
  }
}

/** The current check and the next one, by host. */
const asked = new Map<string, Promise<boolean>>();
const nextAsked = new Map<string, Promise<boolean>>();

/**
 * Whether a loopback address belongs to our own services. Any user of this computer can listen on a loopback port, even
 * on one that our services have just left, but only our services have the certificate's key. They also refuse a request
 * that was redirected from another port. A page opens many connections at once. Those that begin during a check share
 * the next one, since a check proves nothing about connections that were opened after it began.
 */
export async function isOwnService(address: string): Promise<boolean> {
  const { protocol, hostname, host } = new URL(address);
  if (!["https:", "wss:"].includes(protocol) || !LOOPBACK_HOSTS.includes(hostname)) return false;
  const earlier = asked.get(host);
  return earlier ? getOrCreate(nextAsked, host, () => earlier.then(() => ask(host))) : ask(host);
}

function ask(host: string): Promise<boolean> {
  nextAsked.delete(host);
  const answer = probeGet(`https://${host}/health`, VOUCHING_LIMIT_MS).then(({ ok }) => {
    asked.delete(host);
    return ok;
  });
  asked.set(host, answer);
  return answer;
}

type ServiceRequest = Pick<RequestOptions, "method" | "headers"> & { readonly body?: string | Uint8Array };

export async function requestService(url: URL, signal: AbortSignal, how?: ServiceRequest): Promise<ProbeResult> {
  const response = await openService(url, signal, how);
  const status = response.statusCode ?? 0;
  return new Promise((resolve, reject) => {
    let body = "";
    response.setEncoding("utf8").on("data", (text) => {
      body += text;
    });
    response.on("end", () => resolve({ ok: status === 200, status, body }));
    response.on("error", (error) => reject(error.message === "aborted" ? "response aborted" : error));
  });
}

/** Opens a request whose response is read as a stream. */
export function openService(
  url: URL,
  signal: AbortSignal,
  { body, ...how }: ServiceRequest = {},
): Promise<IncomingMessage> {
  // Each request opens a new connection. The server could close a reused one, which would look like a failure.
  const options = { ...how, signal, agent: false, ...(LOOPBACK_HOSTS.includes(url.hostname) && ownCertificate()) };
  return new Promise((resolve, reject) => {
    (url.protocol === "https:" ? httpsRequest : httpRequest)(url, options, resolve)
      .on("error", ({ code, message }: NodeJS.ErrnoException) => reject(code ? `${code}: ${message}` : message))
      .end(body);
  });
}

/**
 * The services' certificate. It is self-signed, and so is trusted directly. The services write it before they listen.
 */
function ownCertificate(): Pick<RequestOptions & { ca?: Buffer }, "ca"> {
  try {
    return { ca: readFileSync(certificatePath({ dataRoot: resolveLumaroUserDataRoot() })) };
  } catch {
    // Our services have never run, so no certificate is trusted.
    return {};
  }
}
