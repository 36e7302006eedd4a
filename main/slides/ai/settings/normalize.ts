/** What a page sends and what the file holds are brought into one form. */
import {
  isProviderId,
  type ProviderId,
  type ProviderSettings,
  perProvider,
  providerDefaults,
} from "../../../../ai-core/index.ts";
import type { AiSettings } from "../../../../pptx-runtime/contract/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import { boundedText } from "../bounded-text.ts";

const MAX_KEY_LENGTH = 16_384;
const MAX_MODEL_LENGTH = 256;

export function normalizeSettings(value: unknown): Required<AiSettings> {
  if (!isRecord(value)) throw new TypeError("AI settings must be an object");
  const { provider = "brellow", providers } = value;
  if (!isProviderId(provider)) throw new TypeError("Unknown AI provider");
  return {
    provider,
    providers: perProvider((id) => normalizeProvider(id, isRecord(providers) ? providers[id] : undefined)),
    brwToolsEnabled: value.brwToolsEnabled !== false,
  };
}

function normalizeProvider(id: ProviderId, value: unknown): ProviderSettings {
  const { apiKey, model, baseUrl = "" } = isRecord(value) ? value : {};
  if (id !== "custom" && baseUrl !== "")
    throw new TypeError(`Built-in AI provider ${id} does not accept a custom base URL`);
  return {
    apiKey: typeof apiKey === "string" ? apiKey.trim().slice(0, MAX_KEY_LENGTH) : "",
    model: typeof model === "string" ? model.trim().slice(0, MAX_MODEL_LENGTH) : providerDefaults(id).model,
    ...(id === "custom" && { baseUrl: baseUrl === "" ? "" : validateBaseUrl(baseUrl) }),
  };
}

/** Whether its host is public is tested when a stream starts. */
function validateBaseUrl(value: unknown): string {
  const { protocol, username, password, href } = new URL(boundedText(value, "AI base URL", 2048));
  if (protocol !== "https:" || username || password) throw new TypeError("AI base URL must be credential-free HTTPS");
  return href.replace(/\/$/, "");
}
