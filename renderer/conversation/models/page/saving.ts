/** From a filled-in form to a stored model. Nothing is stored that hasn't answered a real request. */
import type { ModelConfig } from "../../../../shared/conversation/index.ts";
import { confirm, toast } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { loadModels } from "../model-list.ts";
import { describeFailures, type Problem } from "./connectivity.ts";
import { type Access, keepsStoredKey } from "./form-values.ts";
import { t } from "./texts.ts";

export type Outcome =
  | { readonly kind: "saved" | "declined" }
  | { readonly kind: "failed"; readonly problem: Problem }
  | { readonly kind: "edit"; readonly existing: ModelConfig };

/** Nothing when the way is free. */
async function checkDuplicates({ models, baseUrl, apiKey }: Access, signal: AbortSignal): Promise<Outcome | undefined> {
  for (const { name } of models) {
    const { kind, existing } = await callBackend("findDuplicateModel", { body: { name, baseUrl, apiKey } }, { signal });
    if (!existing) continue;
    if (kind === "exact_duplicate") {
      const edits = await confirm({ title: t.existsTitle(), message: t.exists({ name }), confirmLabel: t.goEdit() });
      return edits ? { kind: "edit", existing } : { kind: "declined" };
    }
    const question = { title: t.namesakeTitle(), message: t.namesake({ name }), confirmLabel: t.createAnyway() };
    if (!(await confirm(question))) return { kind: "declined" };
  }
  return undefined;
}

/** `agreedHosts` are those for which the person has accepted the risk in this form: another try doesn't ask again. */
export async function addModels(access: Access, agreedHosts: Set<string>, signal: AbortSignal): Promise<Outcome> {
  const obstacle = await checkDuplicates(access, signal);
  if (obstacle) return obstacle;

  const { protocol, baseUrl, apiKey, models, serviceType } = access;
  const { host } = new URL(baseUrl);
  const consent = { title: t.riskTitle(), message: t.risk({ host }), confirmLabel: t.agree() };
  if (!agreedHosts.has(host) && !(await confirm(consent))) return { kind: "declined" };
  agreedHosts.add(host);

  const tests = models.map(({ name }) =>
    callBackend("testModel", { body: { protocol, baseUrl, apiKey, name } }, { signal }),
  );
  const problem = describeFailures(await Promise.all(tests), serviceType);
  if (problem) return { kind: "failed", problem };

  try {
    await callBackend("importModels", { body: { ...access, force: false } });
  } catch {
    return { kind: "failed", problem: { summary: t.importFailed() } };
  }
  return announce(t.imported());
}

export async function changeModel(existing: ModelConfig, access: Access, signal: AbortSignal): Promise<Outcome> {
  const { id, serviceType } = existing;
  const { protocol, baseUrl, apiKey, providerName, models } = access;
  const { name = existing.name, icon, contextWindow = null } = models[0] ?? {};
  const keepsKey = !apiKey && keepsStoredKey(existing, baseUrl);
  const connection = { protocol, baseUrl, name, ...(!keepsKey && { apiKey }) };
  const isSameService = protocol === existing.protocol && baseUrl === existing.baseUrl;
  if (!isSameService || !keepsKey || name !== existing.name) {
    const result = await callBackend("testModel", { body: { id, ...connection } }, { signal });
    const problem = describeFailures([result], serviceType);
    if (problem) return { kind: "failed", problem };
  }
  const body = { ...connection, icon, contextWindow, ...(!isSameService && { providerName }) };
  await callBackend("changeModel", { params: { id }, body });
  return announce(t.saved());
}

async function announce(success: string): Promise<Outcome> {
  await loadModels();
  toast(success, { tone: "success", duration: 3000 });
  return { kind: "saved" };
}
