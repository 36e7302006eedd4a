import type { CookieJar } from "@quorvel/desktop";
import { IpcError } from "../../shared/desktop/index.ts";
import { appendLog } from "../base/index.ts";

interface SsoCookieHeader {
  readonly value: string;
  /** The cookie's domain as the session stores it. */
  readonly domain: string;
  readonly cookieCount: number;
}

/** Returns all cookies of the site that has the given single-sign-on cookie, as a request header. */
export async function getSsoCookieHeader(jar: Pick<CookieJar, "get">, cookieName: string): Promise<SsoCookieHeader> {
  const log = (text: string) => appendLog(`[sso-cookie] cookie "${cookieName}" ${text}`, "INFO", "sso-cookie");
  const cookies = await jar.get();
  const domain = cookies.find(({ name }) => name === cookieName)?.domain;
  if (!domain) {
    log("not found in session jar");
    throw new IpcError("SSO_COOKIE_NOT_FOUND", `会话中不存在 ${cookieName} Cookie，请先在应用内完成 SSO 登录`);
  }
  const kept = cookies
    .filter((cookie) => cookie.domain && isSameSite(cookie.domain, domain))
    .sort((a, b) => Number(a.name > b.name) - Number(a.name < b.name));
  log(`found (domain=${domain}), serializing ${kept.length} same-site cookie(s)`);
  return { value: kept.map(({ name, value }) => `${name}=${value}`).join("; "), domain, cookieCount: kept.length };
}

/** Whether two domains belong to the same site: they are the same, or one is a subdomain of the other. */
function isSameSite(first: string, second: string): boolean {
  const dotted = (domain: string) => domain.toLowerCase().replace(/^\.?/, ".");
  return dotted(first).endsWith(dotted(second)) || dotted(second).endsWith(dotted(first));
}
