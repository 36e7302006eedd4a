/** The one GET with which the main process asks after the local services. */
import { request as httpRequest, type IncomingMessage, type RequestOptions } from "node:http";
import { request as httpsRequest } from "node:https";
import { errorMessage } from "../../shared/index.ts";
import { appendLog } from "../base/index.ts";

export interface ProbeResult {
  /** True for status 200 alone. */
  readonly ok: boolean;
  readonly status: number;
  readonly body: string;
  /** Why no complete response came. */
  readonly error?: string;
}

export type Probe = typeof probeGet;

/** Tells our API from another program on its port. */
export const QUORVEL_API_IDENTITY_PATTERN = /quorvel/i;

const LOOPBACK_HOSTS = ["127.0.0.1", "localhost"];

export function apiRoute(apiUrl: string, route: "/health" | "/health/ready"): string {
  return apiUrl.replace(/\/+$/, "") + route;
}

/** Never fails. The time limit covers everything from looking up the name to the body's last byte. */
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

/** For an answer that is read as it comes. */
export function openService(
  url: URL,
  signal: AbortSignal,
  { body, ...how }: ServiceRequest = {},
): Promise<IncomingMessage> {
  // A connection of its own each time: a kept one could be closed under us, which would count as a failure.
  // The local certificate is self-signed, and accepted on loopback alone.
  const options = { ...how, signal, agent: false, rejectUnauthorized: !LOOPBACK_HOSTS.includes(url.hostname) };
  return new Promise((resolve, reject) => {
    (url.protocol === "https:" ? httpsRequest : httpRequest)(url, options, resolve)
      .on("error", ({ code, message }: NodeJS.ErrnoException) => reject(code ? `${code}: ${message}` : message))
      .end(body);
  });
}
