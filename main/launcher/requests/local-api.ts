/** Calls to the local API that the desktop vouches for: only this process holds the capability. */
import { DESKTOP_CAPABILITY_HEADER } from "../../../shared/conversation/index.ts";
import { requestService } from "../../services/index.ts";
import { isLoopbackHost } from "../../window/index.ts";

const TIMEOUT_MS = 10_000;

interface LocalApiCall {
  readonly path: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: object;
}

export async function postToLocalApi(apiUrl: string | undefined, { path, headers, body }: LocalApiCall) {
  if (!apiUrl) throw new Error("API URL is not ready");
  const url = new URL(path, apiUrl);
  if (!isLoopbackHost(url.hostname)) throw new Error("The desktop capability is for the local API alone");
  const capability = { [DESKTOP_CAPABILITY_HEADER]: process.env.QUORVEL_DESKTOP_CAPABILITY_TOKEN };
  return requestService(url, AbortSignal.timeout(TIMEOUT_MS), {
    method: "POST",
    headers: { ...headers, ...capability, ...(body && { "Content-Type": "application/json" }) },
    ...(body && { body: JSON.stringify(body) }),
  });
}
