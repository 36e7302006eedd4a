/** Connects to models with the configured proxy. */
export { failingAfterSleep } from "./after-sleep.ts";
export { bypassesProxy } from "./exceptions.ts";
export { writeProxyHint } from "./hint-file.ts";
export {
  fetchModel,
  firstCause,
  loadUndici,
  PROXY_FAILED,
  PROXY_REFUSED,
  ProxyAgents,
  ProxyError,
  proxyAgentFor,
} from "./model-fetch.ts";
export { proxySettings } from "./proxy-settings.ts";
export { NETWORK_ROUTES } from "./routes.ts";
export { trustSystemCertificates } from "./system-certificates.ts";
export { vettedLookup } from "./vetted-lookup.ts";
