/** Calls to the local API that the desktop vouches for: only this process holds the capability. */
import { DESKTOP_CAPABILITY_HEADER } from "../../../shared/conversation/index.ts";
import { requestService } from "../../services/index.ts";
import { isLoopbackHost } from "../../window/index.ts";

const TIMEOUT_MS = 10_000;

interface LocalApiCall {
  readonly method?: "GET" | "POST";
  readonly path: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: object;
  readonly signal?: AbortSignal;
}

export async function callLocalApi(apiUrl: string | undefined, call: LocalApiCall) {
  const { method = "POST", path, headers, body, signal = AbortSignal.timeout(TIMEOUT_MS) } = call;
  if (!apiUrl) throw new Error("API URL is not ready");
  const url = new URL(path, apiUrl);
  if (!isLoopbackHost(url.hostname)) throw new Error(`Office Add-in API must use a loopback URL (got ${url.hostname})`);
  const capability = process.env.QUORVEL_DESKTOP_CAPABILITY_TOKEN;
  return requestService(url, signal, {
    method,
    headers: {
      ...headers,
      ...(capability && { [DESKTOP_CAPABILITY_HEADER]: capability }),
      ...(body && { "Content-Type": "application/json" }),
    },
    ...(body && { body: JSON.stringify(body) }),
  });
}
