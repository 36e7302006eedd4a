/**
 * Handles logins at servers. The person agrees in the browser, which then opens a local port that is waiting for it.
 */
import { timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { withDeadline } from "../../shared/index.ts";
import { type Backend, logFailure, refuse } from "../base/index.ts";
import { connectorById, noteOnConnector, type StoredConnector } from "./records.ts";
import { remoteFetch } from "./remote-fetch.ts";
import { loginRef, ServerLogin } from "./server-login.ts";

const WAIT_MS = 10 * 60_000;
const DISCOVERY_MS = 5000;
const NO_LOGIN = "这个服务不支持网页授权。请在配置中添加它要求的请求头，例如 Authorization。";

/** Tells whether the person may log in. A connector with a header has credentials of another kind. */
export function mayLogIn({ transport, headers }: StoredConnector): boolean {
  return transport === "http" && !headers.some(({ key }) => key.toLowerCase() === "authorization");
}

/** Whether the server that refused a request supports logins for any program. */
export async function offersLogin(backend: Backend, connector: StoredConnector | undefined): Promise<boolean> {
  if (!connector?.url || !mayLogIn(connector)) return false;
  const { discoverOAuthServerInfo } = await import("@modelcontextprotocol/sdk/client/auth.js");
  const { resourceMetadataUrl } = backend.connectors.loginDemands.get(connector.id) ?? {};
  const where = { fetchFn: remoteFetch(backend), ...(resourceMetadataUrl && { resourceMetadataUrl }) };
  const found = discoverOAuthServerInfo(connector.url, where).then(
    ({ authorizationServerMetadata }) => authorizationServerMetadata?.registration_endpoint !== undefined,
    () => false,
  );
  return withDeadline(found, DISCOVERY_MS, () => false);
}

/**
 * Begins a login, and returns the page on which the person can agree. The connector is connected automatically
 * afterwards.
 */
export async function beginLogin(backend: Backend, id: string): Promise<{ url: string }> {
  const { url: address, transport } = connectorById(backend, id);
  if (transport !== "http" || !address) return refuse("CONNECTOR_INVALID", { error: NO_LOGIN });
  const { logins } = backend.connectors;
  logins.get(id)?.();
  const keys = await backend.keys.unlock();
  const { auth } = await import("@modelcontextprotocol/sdk/client/auth.js");

  const listener = createServer((request, response) => {
    answer(request, response).catch((error) => {
      logFailure("answering a login", error);
      response.destroy();
    });
  });
  await new Promise<void>((resolve) => listener.listen(0, "127.0.0.1", resolve));
  const stop = () => {
    clearTimeout(timer);
    listener.close();
    if (logins.get(id) === stop) logins.delete(id);
  };
  const timer = setTimeout(stop, WAIT_MS).unref();
  logins.set(id, stop);

  const { port } = listener.address() as AddressInfo;
  const login = ServerLogin.begun(keys, id, `http://127.0.0.1:${port}/callback`);
  const { resourceMetadataUrl, scope } = backend.connectors.loginDemands.get(id) ?? {};
  const asked = {
    serverUrl: address,
    fetchFn: remoteFetch(backend),
    ...(resourceMetadataUrl && { resourceMetadataUrl }),
    ...(scope && { scope }),
  };
  // The server itself isn't asked, since many allow connections without a login and only require one for their tools.
  await auth(login, asked).catch((error) => logFailure("beginning a login", error));
  if (!login.pageUrl || !/^https?:$/.test(login.pageUrl.protocol)) {
    stop();
    return refuse("CONNECTOR_CALL_FAILED", { error: NO_LOGIN });
  }

  async function answer({ url = "" }: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(url, "http://127.0.0.1");
    if (pathname !== "/callback" || !isSame(searchParams.get("state") ?? "", login.expectedState))
      return void response.writeHead(404).end();
    const code = searchParams.get("code");
    try {
      if (!code) throw new Error(searchParams.get("error") ?? "The browser brought no code");
      await auth(login, { ...asked, authorizationCode: code });
      if (logins.get(id) !== stop) {
        backend.keys.forget(loginRef(id));
        throw new Error("The connector was changed or deleted meanwhile");
      }
      sendPage(response, "授权成功", "连接器已获得授权，可以关闭此页面并返回应用。");
      noteOnConnector(backend, id, { isWanted: true });
      await backend.connectors.disconnect(id);
      await backend.connectors.connect(backend, id);
    } catch (error) {
      logFailure("finishing a login", error);
      if (!response.writableEnded) sendPage(response, "授权失败", "请返回应用，重新连接后再试。");
    }
    stop();
  }
  return { url: login.pageUrl.href };
}

function isSame(one: string, other: string): boolean {
  const [bytes, others] = [Buffer.from(one), Buffer.from(other)];
  return bytes.length === others.length && timingSafeEqual(bytes, others);
}

function sendPage(response: ServerResponse, title: string, text: string): void {
  const style = "font:16px/1.6 system-ui,sans-serif;text-align:center;margin-top:20vh";
  response
    .writeHead(200, { "Content-Type": "text/html; charset=utf-8", Connection: "close" })
    .end(`<!doctype html><title>${title}</title><body style="${style}"><h1>${title}</h1><p>${text}</p>`);
}
