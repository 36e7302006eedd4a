import { perProvider, providerDefaults } from "../../../../ai-core/index.ts";
import type { AiSettings } from "../../../../pptx-runtime/contract/index.ts";
import { api } from "../../editor/index.ts";

export function defaultSettings(): AiSettings {
  return { provider: "brellow", providers: perProvider(providerDefaults), brwToolsEnabled: true };
}

/**
 * Stores what the person has changed in a form that began as `shown`. Every other provider stays as it is stored by
 * now, or a form left open would remove the key that another window has saved since.
 */
export async function saveSettings(shown: AiSettings, edited: AiSettings): Promise<void> {
  const stored = await api.getAiSettings().catch(() => shown);
  const providers = perProvider((id) => {
    const [was, is] = [shown.providers[id], edited.providers[id]];
    if (is === was) return stored.providers[id];
    const apiKey = is.apiKey === was.apiKey ? stored.providers[id].apiKey : is.apiKey;
    return { ...is, apiKey, model: is.model.trim() || providerDefaults(id).model };
  });
  await api.setAiSettings({ ...edited, providers });
}

/** The tools of the account that the model is offered. */
export interface CloudAccess {
  readonly tools: boolean;
  readonly pages: boolean;
}

export const NO_CLOUD: CloudAccess = { tools: false, pages: false };

/** Asks which of the account's tools are available. If that can't be found out, a request goes ahead without them. */
export async function cloudAccess(): Promise<CloudAccess> {
  try {
    if (!(await api.aiBrwStatus()).loggedIn || (await api.getAiSettings()).brwToolsEnabled === false) return NO_CLOUD;
    return { tools: true, pages: (await api.cloudGenStatus()).enabled };
  } catch {
    return NO_CLOUD;
  }
}
