/** The model providers with their addresses, protocols and default models. */

export type ProtocolName = "openai" | "anthropic" | "gemini";

// biome-ignore format: a table
const PROVIDERS = {
  brellow:    { model: "claude-opus-4-7" },
  anthropic:  { model: "claude-sonnet-5",            baseUrl: "https://api.anthropic.com", protocol: "anthropic" },
  gemini:     { model: "gemini-3.7-flash",           baseUrl: "https://generativelanguage.googleapis.com/v1beta", protocol: "gemini" },
  deepseek:   { model: "deepseek-v4-pro",            baseUrl: "https://api.deepseek.com/v1" },
  openai:     { model: "gpt-5.6-terra",              baseUrl: "https://api.openai.com/v1" },
  kimi:       { model: "kimi-k3",                    baseUrl: "https://api.moonshot.cn/v1" },
  glm:        { model: "glm-5.3",                    baseUrl: "https://open.bigmodel.cn/api/paas/v4" },
  qwen:       { model: "qwen3.8-max",                baseUrl: "https://dashscope.aliyuncs.com/compatible-mode/v1" },
  doubao:     { model: "doubao-seed-2-1-pro-260628", baseUrl: "https://ark.cn-beijing.volces.com/api/v3" },
  minimax:    { model: "MiniMax-M3",                 baseUrl: "https://api.minimaxi.com/v1" },
  xai:        { model: "grok-4.6",                   baseUrl: "https://api.x.ai/v1" },
  mistral:    { model: "mistral-medium-latest",      baseUrl: "https://api.mistral.ai/v1" },
  openrouter: { model: "openrouter/auto",            baseUrl: "https://openrouter.ai/api/v1" },
  custom:     { model: "" },
} as const satisfies Record<string, Provider>;

interface Provider {
  readonly model: string;
  readonly baseUrl?: string;
  /** The protocol. "openai" by default. */
  readonly protocol?: ProtocolName;
}

export type ProviderId = keyof typeof PROVIDERS;

/** The providers' names, which are the same in all languages. */
// biome-ignore format: a table
export const PROVIDER_NAMES: Record<Exclude<ProviderId, "custom">, string> = {
  brellow: "Brellow", anthropic: "Anthropic", gemini: "Gemini", deepseek: "DeepSeek", openai: "OpenAI", kimi: "Kimi",
  glm: "智谱 GLM", qwen: "通义千问 Qwen", doubao: "豆包 Doubao", minimax: "MiniMax", xai: "xAI", mistral: "Mistral",
  openrouter: "OpenRouter",
};

export interface ProviderSettings {
  apiKey: string;
  model: string;
  /** The address. Only used for `custom`. */
  baseUrl?: string;
}

export interface Endpoint {
  readonly protocol: ProtocolName;
  /** The address. Empty if there is none. */
  readonly baseUrl: string;
  readonly headers?: Readonly<Record<string, string>>;
}

/** Headers for all requests to Brellow's service. */
export const SERVICE_HEADERS = { "X-Agent-Type": "quorvel" } as const;

/** The headers with the key for each protocol. A model on the person's own computer may not need one. */
export function credentialsFor(protocol: ProtocolName, apiKey: string): Record<string, string> {
  if (protocol === "gemini") return { "x-goog-api-key": apiKey };
  if (protocol === "openai") return apiKey ? { Authorization: `Bearer ${apiKey}` } : {};
  return {
    "x-api-key": apiKey,
    "anthropic-version": "2023-06-01",
    "anthropic-dangerous-direct-browser-access": "true",
  };
}

export function isProviderId(value: unknown): value is ProviderId {
  return typeof value === "string" && Object.hasOwn(PROVIDERS, value);
}

export const PROVIDER_IDS: readonly ProviderId[] = Object.keys(PROVIDERS).filter(isProviderId);

export function providerDefaults(id: ProviderId): ProviderSettings {
  return { apiKey: "", model: PROVIDERS[id].model, ...(id === "custom" && { baseUrl: "" }) };
}

export function perProvider<Value>(make: (id: ProviderId) => Value): Record<ProviderId, Value> {
  return Object.fromEntries(PROVIDER_IDS.map((id) => [id, make(id)])) as Record<ProviderId, Value>;
}

/** `serviceOrigin` is the origin of Brellow's service. Without it, `brellow` has no endpoint. */
export function endpointFor(id: ProviderId, settings: Omit<ProviderSettings, "apiKey">, serviceOrigin = ""): Endpoint {
  if (id === "brellow") {
    const { protocol, path } = serviceRoute(settings.model);
    return { protocol, baseUrl: serviceOrigin && serviceOrigin + path, headers: SERVICE_HEADERS };
  }
  const { protocol = "openai", baseUrl = settings.baseUrl ?? "" }: Provider = PROVIDERS[id];
  const isService = serviceOrigin !== "" && `${baseUrl}/`.startsWith(`${serviceOrigin}/`);
  return { protocol, baseUrl, ...(isService && { headers: SERVICE_HEADERS }) };
}

function serviceRoute(model: string): { protocol: ProtocolName; path: string } {
  if (model.startsWith("claude")) return { protocol: "anthropic", path: "/api/anthropic" };
  if (model.startsWith("gemini")) return { protocol: "gemini", path: "/api/llm_proxy/gemini/v1beta" };
  return { protocol: "openai", path: "/api/llm_proxy/v1" };
}
