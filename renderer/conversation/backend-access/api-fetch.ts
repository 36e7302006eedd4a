import { identityHeaders } from "./identity.ts";

export interface ApiOptions extends Pick<RequestInit, "method" | "body" | "cache" | "keepalive"> {
  readonly headers?: Readonly<Record<string, string>>;
  readonly signal?: AbortSignal;
  readonly timeoutMs?: number;
  /** The caller handles a refused session itself. */
  readonly suppressAuthRedirect?: boolean;
  /** Sends the request without the identity headers. */
  readonly cookieOnly?: boolean;
}

const refusalListeners = new Set<() => void>();

export function onSessionRefused(listener: () => void): () => void {
  refusalListeners.add(listener);
  return () => refusalListeners.delete(listener);
}

export function noteSessionRefused(): void {
  for (const listener of refusalListeners) listener();
}

/**
 * Sends a request to the backend, which also serves the page, so every path belongs to the page's origin. It resolves
 * for any status.
 */
export async function apiFetch(path: string, options: ApiOptions = {}): Promise<Response> {
  const { headers, signal, timeoutMs, suppressAuthRedirect, cookieOnly, ...request } = options;
  const signals = [signal, timeoutMs === undefined ? undefined : AbortSignal.timeout(timeoutMs)];
  const response = await fetch(path, {
    ...request,
    mode: "same-origin",
    credentials: "include",
    headers: { ...(!cookieOnly && identityHeaders()), ...headers },
    signal: AbortSignal.any(signals.filter((one) => one !== undefined)),
  });
  if (response.status === 401 && !suppressAuthRedirect) noteSessionRefused();
  return response;
}
