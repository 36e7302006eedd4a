/** The form for models: its values, their validation, and the requests that result from them. */
import { endpointFor, PROVIDER_IDS, PROVIDER_NAMES, providerDefaults, tidyAddress } from "../../../../ai-core/index.ts";
import { type ModelConfig, ModelImportSchema, type ModelProtocol } from "../../../../shared/conversation/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { MarketModel } from "./model-market.ts";
import { t } from "./texts.ts";

export const MARKET_PROVIDER = { id: "norvane-maas", label: "Norvane" } as const;
const MARKET_SERVICE = "maas";
export const TYPED_MODEL = "*";

/** The providers for which a key is enough, because their address is known. */
export const PROVIDERS = PROVIDER_IDS.flatMap((id) => {
  if (id === "custom") return [];
  const defaults = providerDefaults(id);
  const { protocol, baseUrl } = endpointFor(id, defaults);
  return baseUrl ? { id, label: PROVIDER_NAMES[id], protocol, baseUrl, models: [defaults.model] } : [];
});

type Provider = (typeof PROVIDERS)[number] | Market;

/** The maker's own service, with the address of the model that is being changed. */
interface Market extends Readonly<typeof MARKET_PROVIDER> {
  readonly protocol: ModelProtocol;
  readonly baseUrl: string;
  readonly models: readonly string[];
}

export interface FormValues {
  readonly activeTab: "provider" | "custom";
  readonly providerId: string;
  readonly modelOption: string;
  readonly customProviderUrlEnabled: boolean;
  /**
   * Present while a model of the maker's service is being changed. For new models, the person picks from the service's
   * list instead.
   */
  readonly market?: Market;
  readonly marketModels: readonly MarketModel[];
  readonly name: string;
  readonly protocol: ModelProtocol;
  readonly baseUrl: string;
  readonly apiKey: string;
  readonly contextWindow: string;
  readonly icon: string;
}

export type FormErrors = Partial<Record<keyof FormValues, string>>;

const BLANK: FormValues = {
  activeTab: "provider",
  providerId: "",
  modelOption: "",
  customProviderUrlEnabled: false,
  marketModels: [],
  name: "",
  protocol: "openai",
  baseUrl: "",
  apiKey: "",
  contextWindow: "",
  icon: "",
};

function matchProviderForModel(existing: ModelConfig): Partial<FormValues> {
  const { providerName, baseUrl, name, protocol } = existing;
  if (existing.serviceType === MARKET_SERVICE) {
    const market = { ...MARKET_PROVIDER, protocol, baseUrl, models: [name] };
    return { providerId: market.id, modelOption: name, market };
  }
  // The protocol must match, too, because the provider's tab saves a model with the provider's protocol.
  const provider = PROVIDERS.find(
    ({ label, ...known }) =>
      known.protocol === protocol &&
      // The provider's label may have become longer since the model was saved.
      ((providerName && label.endsWith(providerName)) || known.baseUrl === tidyAddress(protocol, baseUrl)),
  );
  if (!provider) return { activeTab: "custom" };
  return {
    providerId: provider.id,
    modelOption: provider.models.includes(name) ? name : TYPED_MODEL,
    customProviderUrlEnabled: provider.baseUrl !== tidyAddress(protocol, baseUrl),
  };
}

export function initialValues(existing: ModelConfig | undefined): FormValues {
  if (!existing) return BLANK;
  const { name, protocol, baseUrl, icon, contextWindow = "" } = existing;
  return {
    ...BLANK,
    name,
    protocol,
    baseUrl,
    icon,
    contextWindow: `${contextWindow}`,
    ...matchProviderForModel(existing),
  };
}

export function findProvider({ market }: FormValues, wanted: string): Provider | undefined {
  return market?.id === wanted ? market : PROVIDERS.find(({ id }) => id === wanted);
}

export function providerOf(values: FormValues): Provider | undefined {
  return values.activeTab === "provider" ? findProvider(values, values.providerId) : undefined;
}

/** Whether the person picks models from the list of the maker's service. */
export function isOfMarket({ activeTab, providerId, market }: FormValues): boolean {
  return activeTab === "provider" && providerId === MARKET_PROVIDER.id && !market;
}

export interface Access {
  readonly protocol: ModelProtocol;
  readonly baseUrl: string;
  readonly providerName: string;
  readonly serviceType: string;
  readonly apiKey: string;
  readonly models: { name: string; icon?: string; labels?: string[]; contextWindow?: number }[];
}

export function accessOf(values: FormValues): Access {
  const apiKey = values.apiKey.trim();
  if (isOfMarket(values)) {
    const models = values.marketModels.map(({ id, labels }) => ({ name: id, labels: [...labels] }));
    const baseUrl = values.marketModels[0]?.baseUrl ?? "";
    const providerName = MARKET_PROVIDER.label;
    return { protocol: "openai", baseUrl, providerName, serviceType: MARKET_SERVICE, apiKey, models };
  }
  const provider = providerOf(values);
  const name = provider && values.modelOption !== TYPED_MODEL ? values.modelOption : values.name.trim();
  const contextWindow = values.contextWindow.trim() ? Number(values.contextWindow) : undefined;
  const protocol = provider?.protocol ?? values.protocol;
  return {
    protocol,
    baseUrl: provider && !values.customProviderUrlEnabled ? provider.baseUrl : tidyAddress(protocol, values.baseUrl),
    providerName: provider?.label ?? "",
    serviceType: "custom",
    apiKey,
    models: [compact({ name, icon: values.icon, contextWindow })],
  };
}

/** Whether a stored key can still be used. The backend sends it only to the host for which it was entered. */
export function keepsStoredKey(existing: ModelConfig | undefined, baseUrl: string): boolean {
  if (!existing || existing.keyMissing || !URL.canParse(baseUrl)) return false;
  return new URL(baseUrl).origin === new URL(existing.baseUrl).origin;
}

export function errorsOf(values: FormValues, existing: ModelConfig | undefined): FormErrors {
  const isProviderTab = values.activeTab === "provider";
  if (isProviderTab && !values.providerId)
    return { providerId: t.needsProvider(), ...(!values.apiKey.trim() && { apiKey: t.needsKey() }) };
  const { baseUrl, apiKey, models } = accessOf(values);
  const [model] = models;
  if (!model) return { marketModels: t.needsModels() };
  const { shape } = ModelImportSchema;
  const errors: FormErrors = {};
  if (!model.name) errors.name = t.needsName();
  if (!shape.baseUrl.safeParse(baseUrl).success) errors.baseUrl = t.badAddress();
  if (!shape.apiKey.safeParse(apiKey).success) errors.apiKey = t.badKey();
  if (!apiKey && (isProviderTab || existing?.keyMissing) && !keepsStoredKey(existing, baseUrl))
    errors.apiKey = t.needsKey();
  if (!shape.models.element.shape.contextWindow.safeParse(model.contextWindow).success)
    errors.contextWindow = t.badContext();
  return errors;
}
