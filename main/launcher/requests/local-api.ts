/** Sends requests to the local API on the desktop's behalf. Only this process has the capability for them. */
import { Readable } from "node:stream";
import { DESKTOP_CAPABILITY_HEADER } from "../../../shared/conversation/index.ts";
import { openService, requestService } from "../../services/index.ts";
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
  return requestService(localUrl(apiUrl, path), signal, {
    method,
    headers: { ...headers, ...vouching(), ...(body && { "Content-Type": "application/json" }) },
    ...(body && { body: JSON.stringify(body) }),
  });
}

/** Sends a form. Resolves as soon as the response begins. */
export async function streamLocalApi(
  apiUrl: string | undefined,
  { path, form, signal }: { readonly path: string; readonly form: BodyInit | undefined; readonly signal: AbortSignal },
): Promise<Response> {
  const sent = new Response(form);
  const headers = { ...vouching(), "Content-Type": sent.headers.get("Content-Type") ?? "" };
  const body = new Uint8Array(await sent.arrayBuffer());
  const answer = await openService(localUrl(apiUrl, path), signal, { method: "POST", headers, body });
  const shown = ["content-type", "retry-after"].flatMap((name): [string, string][] => {
    const value = answer.headers[name];
    return typeof value === "string" ? [[name, value]] : [];
  });
  return new Response(Readable.toWeb(answer) as ReadableStream, { status: answer.statusCode ?? 502, headers: shown });
}

function localUrl(apiUrl: string | undefined, path: string): URL {
  if (!apiUrl) throw new Error("API URL is not ready");
  const url = new URL(path, apiUrl);
  if (!isLoopbackHost(url.hostname)) throw new Error(`Office Add-in API must use a loopback URL (got ${url.hostname})`);
  return url;
}

function vouching(): Record<string, string> {
  const capability = process.env.QUORVEL_DESKTOP_CAPABILITY_TOKEN;
  return capability ? { [DESKTOP_CAPABILITY_HEADER]: capability } : {};
}
