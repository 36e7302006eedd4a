/** Determines which sites may be opened in the main window. */
import { type Installation, readSetting } from "../base/index.ts";

/** The domains of the cloud service. Without these settings, a deployment has none. */
export interface MakerDomains {
  readonly cloud?: string | undefined;
  readonly account?: string | undefined;
}

export function readMakerDomains(installation: Pick<Installation, "root">): MakerDomains {
  return {
    cloud: readSetting(installation, "QUORVEL_CLOUD_DOMAIN"),
    account: readSetting(installation, "QUORVEL_ACCOUNT_DOMAIN"),
  };
}

export function isAllowedNavigationUrl(address: string, { cloud, account }: MakerDomains, env = process.env): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  if (protocol === "file:" || protocol === "about:" || isLoopbackHost(hostname)) return true;
  if (isSubdomain(hostname, cloud) || isSubdomain(hostname, account)) return true;
  const entries = env.WEBVIEW_ALLOWED_DOMAINS?.toLowerCase().match(/[^,;\s]+/g) ?? [];
  return entries.some((entry) => entry === "*" || entry === hostname || isSubdomain(hostname, entry));
}

export function isLoopbackHost(host: string): boolean {
  return host === "127.0.0.1" || host === "localhost";
}

export function isSubdomain(host: string, domain: string | undefined): boolean {
  return domain ? host.toLowerCase().endsWith(`.${domain.toLowerCase()}`) : false;
}
