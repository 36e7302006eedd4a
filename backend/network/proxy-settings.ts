/** The person's proxy settings. The password is stored with the providers' keys. */
import { type ProxyConfig, type ProxySettings, proxyTarget } from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { readPreference, type UnlockedKeys, writePreference } from "../store/index.ts";
import { writeProxyHint } from "./hint-file.ts";
import { readSystemProxy } from "./system-proxy.mjs";

/** The default settings. An office's own network is rarely reached by its proxy. */
const UNTOUCHED: ProxySettings = {
  mode: "system",
  hostname: "",
  port: "",
  exceptions: "localhost, 127.0.0.1, 10.0.0.0/8, 172.16.0.0/12, 192.168.0.0/16, *.local",
  authEnabled: false,
  username: "",
};

export function proxySettings({ store }: Backend): ProxySettings {
  return readPreference(store, "proxy") ?? UNTOUCHED;
}

/** The proxy's login. Undefined if there is none, or its password has been lost. */
export function proxyLogin(keys: UnlockedKeys, settings: ProxySettings): string | undefined {
  const password = settings.authEnabled ? keys.read(passwordRef(settings)) : undefined;
  return password === undefined ? undefined : `${settings.username}:${password}`;
}

function passwordRef(settings: ProxySettings): string {
  return `network-proxy ${proxyTarget(settings)}`;
}

export async function proxyConfig(backend: Backend): Promise<ProxyConfig> {
  const keys = await backend.keys.unlock();
  const { http, https, isScripted } = await readSystemProxy();
  const address = https ?? http;
  const settings = proxySettings(backend);
  return {
    ...settings,
    hasPassword: proxyLogin(keys, settings) !== undefined,
    passwordPersists: keys.persist,
    system: { address: address ? new URL(address).host : "", isScripted },
  };
}

export async function saveProxySettings(
  backend: Backend,
  { password, ...settings }: ProxySettings & { readonly password?: string | undefined },
): Promise<void> {
  const keys = await backend.keys.unlock();
  const { mode, authEnabled } = settings;
  if (mode !== "none" && authEnabled && !password && !proxyLogin(keys, settings)) refuse("PROXY_PASSWORD_REQUIRED");
  const before = passwordRef(proxySettings(backend));
  backend.store.transaction(() => {
    writePreference(backend.store, "proxy", settings);
    if (!authEnabled || passwordRef(settings) !== before) backend.keys.forget(before);
    if (authEnabled && password) keys.keep(passwordRef(settings), password);
  });
  await writeProxyHint(backend.settings, settings);
}
