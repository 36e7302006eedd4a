/** Stores the settings and the keys in two files with a common revision. The keys are written first. */
import { join } from "node:path";
import { readJson } from "@quorvel/service-host/small-files";
import { z } from "zod";
import {
  isProviderId,
  type ProviderId,
  type ProviderSettings,
  perProvider,
  providerDefaults,
} from "../../../../ai-core/index.ts";
import { writeDurableJson } from "../../../../machine/index.ts";
import type { AiSettings } from "../../../../pptx-runtime/contract/index.ts";
import { CodedError, isRecord, orElse, runUnobserved } from "../../../../shared/index.ts";
import { boundedText } from "../bounded-text.ts";
import type { AiCall, AiService } from "../service/state.ts";
import { sentinelOf } from "./credential-broker.ts";

const MAX_KEY_LENGTH = 16_384;
const MAX_MODEL_LENGTH = 256;

/** The reason for cancelling the streams of a provider that a save has changed. */
export const AI_SETTINGS_CHANGED = "AI_SETTINGS_CHANGED";

export class PptxAiSettingsConflictError extends CodedError<"AI_SETTINGS_CONFLICT"> {
  constructor(expected: number, actual: number) {
    super("AI_SETTINGS_CONFLICT", `AI settings revision ${expected} is stale; current revision is ${actual}`);
  }
}

const revisionSchema = z.object({ settingsRevision: z.int().min(0) }).catch({ settingsRevision: 0 });

/** Reads the settings without keys. A file that can't be parsed gives the defaults. */
export async function readSnapshot(service: AiService): Promise<{ settings: Required<AiSettings>; revision: number }> {
  const stored = await readJson(settingsPath(service));
  const settings = orElse(() => normalizeSettings(stored), normalizeSettings({}));
  return { settings, revision: revisionSchema.parse(stored).settingsRevision };
}

export function getAiSettings({ service }: AiCall): Promise<AiSettings> {
  return service.settingsLock.run(async () => {
    const { settings, revision } = await readSnapshot(service);
    const sentinels = await shownKeys(service, revision);
    return withKeys(settings, (id) => sentinels[id] ?? "");
  });
}

export function setAiSettings({ service, expectedRevision }: AiCall, given: AiSettings): Promise<void> {
  return service.settingsLock.run(async () => {
    const { settings: before, revision } = await readSnapshot(service);
    if (expectedRevision !== undefined && expectedRevision !== revision) {
      throw new PptxAiSettingsConflictError(expectedRevision, revision);
    }
    const after = normalizeSettings(given);
    // The revision isn't checked here. If an earlier save was interrupted between the two files, this save repairs
    // that.
    const stored = await service.credentials.publicSentinels();
    const keys = perProvider((id) => after.providers[id].apiKey);
    if (!stored.brellow && keys.brellow === toolSentinel(service)) keys.brellow = "";

    const settingsRevision = revision + 1;
    await service.credentials.update(keys, settingsRevision);
    await writeDurableJson(settingsPath(service), { schemaVersion: 2, settingsRevision, ...withKeys(after, () => "") });

    for (const { provider, stop } of service.streams.values()) {
      const [was, is] = [before.providers[provider], after.providers[provider]];
      const isSame =
        was.model === is.model && was.baseUrl === is.baseUrl && keys[provider] === (stored[provider] ?? "");
      if (!isSame) stop.abort(AI_SETTINGS_CHANGED);
    }
    runUnobserved(() => service.options.onSettingsRevisionChanged?.(settingsRevision));
  });
}

async function shownKeys(service: AiService, revision: number): Promise<Record<string, string>> {
  return { brellow: toolSentinel(service), ...(await service.credentials.publicSentinels(revision)) };
}

/** The placeholder for the key that Brellow's tool stores itself. */
function toolSentinel({ options }: AiService): string {
  const key = options.brw.apiKey();
  return key && sentinelOf({ version: 1, last4: key.slice(-4) });
}

function withKeys(settings: AiSettings, keyOf: (id: ProviderId) => string): AiSettings {
  return { ...settings, providers: perProvider((id) => ({ ...settings.providers[id], apiKey: keyOf(id) })) };
}

function settingsPath({ options }: AiService): string {
  return join(options.userDataPath, "pptx-ai-settings.json");
}

/** Brings settings from a page or from the file into the same form. */
function normalizeSettings(value: unknown): Required<AiSettings> {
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

/** Checks the form of a model's address. Whether its host is public is checked when a stream starts. */
function validateBaseUrl(value: unknown): string {
  const { protocol, username, password, href } = new URL(boundedText(value, "AI base URL", 2048));
  if (protocol !== "https:" || username || password) throw new TypeError("AI base URL must be credential-free HTTPS");
  return href.replace(/\/$/, "");
}
