/** Determines which addresses belong to the cloud-document service. */
import { appendLog, type Installation, type LogLevel, readSetting } from "../../base/index.ts";

export function logTessary(text: string, level: LogLevel = "INFO"): void {
  appendLog(`[tessary] ${text}`, level, "tessary");
}

/** The service's domain, and the host of the deployment's own base address. */
export function resolveTessaryHosts(installation: Pick<Installation, "root">): string[] {
  const base = readSetting(installation, "TESSARY_BASE_URL");
  const baseHost = base && URL.canParse(base) ? new URL(base).hostname : undefined;
  if (base && !baseHost) logTessary("TESSARY_BASE_URL is not a valid URL, whitelist falls back to suffix-only", "WARN");
  logTessary(`view domain whitelist base host: ${baseHost || "unset (suffix-only)"}`);
  return [readSetting(installation, "TESSARY_DOMAIN"), baseHost].flatMap((host) => (host ? host.toLowerCase() : []));
}

export function isTessaryUrl(text: string, hosts: readonly string[]): boolean {
  if (!URL.canParse(text)) return false;
  const { protocol, hostname } = new URL(text);
  return protocol === "https:" && hosts.some((host) => `.${hostname}`.endsWith(`.${host}`));
}

/** Removes the site's name from the end of a title, unless nothing else would be left. */
export function stripSiteSuffix(title: string): string {
  return title.replace(/[-–—]\s*Sornel\s*云文档\s*$/i, "").trim() || title;
}
