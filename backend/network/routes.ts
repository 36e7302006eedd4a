import type { Handlers } from "../base/index.ts";
import { proxyConfig, saveProxySettings } from "./proxy-settings.ts";

export const NETWORK_ROUTES = {
  proxyConfig,

  async saveProxyConfig(backend, { body }) {
    await saveProxySettings(backend, body);
    return proxyConfig(backend);
  },
} satisfies Partial<Handlers>;
