/** Tests and stores the models of a filled-in form. A model that hasn't answered a test request isn't stored. */
import { agentsUsing, type ModelConfig } from "../../../../shared/conversation/index.ts";
import { confirm, toast } from "../../../ui-kit/index.ts";
import { useAgentCatalogue } from "../../agents/index.ts";
import { BackendError, callBackend } from "../../backend-access/index.ts";
import { loadModels } from "../model-list.ts";
import { confirmConflicts } from "./conflicts.tsx";
import { describeFailures, type Problem } from "./connectivity.ts";
import { type Access, keepsStoredKey } from "./form-values.ts";
import { t } from "./texts.ts";

export type Outcome =
  | { readonly kind: "saved" | "declined" }
  | { readonly kind: "failed"; readonly problem: Problem }
  | { readonly kind: "edit"; readonly existing: ModelConfig };

/**
 * Checks for models that exist already. Returns the names of those to replace, or the outcome if the form can't be
 * saved.
 */
async function checkDuplicates({ models, baseUrl, apiKey }: Access, signal: AbortSignal): Promise<Outcome | string[]> {
  const replaced: string[] = [];
  for (const { name } of models) {
    const { kind, existing } = await callBackend("findDuplicateModel", { body: { name, baseUrl, apiKey } }, { signal });
    if (!existing) continue;
    // When several models are added at once, existing ones are just updated.
    if (kind === "exact_duplicate" && models.length > 1) {
      replaced.push(name);
      continue;
    }
    if (kind === "exact_duplicate") {
      const edits = await confirm({ title: t.existsTitle(), message: t.exists({ name }), confirmLabel: t.goEdit() });
      return edits ? { kind: "edit", existing } : { kind: "declined" };
    }
    const question = { title: t.namesakeTitle(), message: t.namesake({ name }), confirmLabel: t.createAnyway() };
    if (!(await confirm(question))) return { kind: "declined" };
  }
  return replaced;
}

async function importModels(access: Access, overwriteModels: string[]): Promise<Outcome> {
  const send = (force: boolean) => callBackend("importModels", { body: { ...access, overwriteModels, force } });
  try {
    const conflicts = await send(false).then(
      () => undefined,
      (error) => (error instanceof BackendError && error.refusal?.conflicts) || Promise.reject(error),
    );
    if (conflicts) {
      if (!(await confirmConflicts(conflicts))) return { kind: "declined" };
      await send(true);
    }
  } catch {
    return { kind: "failed", problem: { summary: t.importFailed() } };
  }
  return announce(t.imported());
}

const ON_THIS_COMPUTER = /^(localhost|.*\.localhost|127\.[\d.]+|\[::1\])$/;

function consentFor(baseUrl: string) {
  const { host, hostname } = new URL(baseUrl);
  const [title, message] = ON_THIS_COMPUTER.test(hostname)
    ? [t.localTitle(), t.local({ host })]
    : [t.riskTitle(), t.risk({ host })];
  return { title, message, confirmLabel: t.agree() };
}

/**
 * Tests and adds models. `agreedHosts` holds the hosts whose risk the person has accepted in this form, so that they
 * aren't asked again at the next attempt.
 */
export async function addModels(access: Access, agreedHosts: Set<string>, signal: AbortSignal): Promise<Outcome> {
  const replaced = await checkDuplicates(access, signal);
  if ("kind" in replaced) return replaced;

  const { protocol, baseUrl, apiKey, models, serviceType } = access;
  const { host } = new URL(baseUrl);
  if (!agreedHosts.has(host) && !(await confirm(consentFor(baseUrl)))) return { kind: "declined" };
  agreedHosts.add(host);

  const tests = models.map(({ name }) =>
    callBackend("testModel", { body: { protocol, baseUrl, apiKey, name } }, { signal }),
  );
  const results = await Promise.all(tests);
  const problem = describeFailures(results, serviceType);
  if (problem) return { kind: "failed", problem };

  const answeredAt = results[0]?.baseUrl;
  if (!answeredAt) return importModels(access, replaced);
  const moved = { ...access, baseUrl: answeredAt };
  const alsoReplaced = await checkDuplicates(moved, signal);
  return "kind" in alsoReplaced ? alsoReplaced : importModels(moved, alsoReplaced);
}

export async function changeModel(existing: ModelConfig, access: Access, signal: AbortSignal): Promise<Outcome> {
  const { id, serviceType } = existing;
  const { protocol, baseUrl, apiKey, providerName, models } = access;
  const { name = existing.name, icon, contextWindow = null } = models[0] ?? {};
  const keepsKey = !apiKey && keepsStoredKey(existing, baseUrl);
  let connection = { protocol, baseUrl, name, ...(!keepsKey && { apiKey }) };
  const isSameService = protocol === existing.protocol && baseUrl === existing.baseUrl;
  if (!isSameService || !keepsKey || name !== existing.name) {
    const result = await callBackend("testModel", { body: { id, ...connection } }, { signal });
    const problem = describeFailures([result], serviceType);
    if (problem) return { kind: "failed", problem };
    connection = { ...connection, baseUrl: result.baseUrl ?? baseUrl };
  }
  const conflicts =
    isSameService && name === existing.name ? [] : agentsUsing(useAgentCatalogue.getState().agents, existing);
  if (conflicts.length > 0 && !(await confirmConflicts(conflicts))) return { kind: "declined" };
  const body = { ...connection, icon, contextWindow, ...(!isSameService && { providerName }) };
  await callBackend("changeModel", { params: { id }, body });
  return announce(t.saved());
}

async function announce(success: string): Promise<Outcome> {
  await loadModels();
  toast(success, { tone: "success", duration: 3000 });
  return { kind: "saved" };
}
