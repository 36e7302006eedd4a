import { randomUUID } from "node:crypto";
import { agentsUsing } from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import { allAgents, moveExpertsToModel } from "../agents/index.ts";
import { type Backend, type Handlers, refuse } from "../base/index.ts";
import { readPreference, writePreference } from "../store/index.ts";
import { allThreads, changeThread } from "../threads/index.ts";
import { dropUnusedAccount, isOfAccount, obtainAccount, restoreLostKey, storedKeyFor } from "./accounts.ts";
import { testConnection } from "./connection.ts";
import { allModels, forPages, modelById, type StoredModel, saveModel } from "./models.ts";

export const MODEL_ROUTES = {
  async listModels(backend) {
    const keys = await backend.keys.unlock();
    const models = allModels(backend).map((model) => forPages(keys, model));
    return compact({ models, keysPersist: keys.persist, chosenId: readPreference(backend.store, "chosenModel") });
  },

  chooseModel(backend, { params }) {
    writePreference(backend.store, "chosenModel", modelById(backend, params.id).id);
    return { ok: true };
  },

  modelProfiles(backend) {
    const names = new Map(allModels(backend).map(({ accountRef, providerName }) => [accountRef, providerName]));
    return { providers: Array.from(names, ([id, displayName]) => ({ id, displayName })) };
  },

  async importModels(backend, { body: { models, baseUrl, apiKey, overwriteModels = [], force, ...service } }) {
    const keys = await backend.keys.unlock();
    return backend.store.transaction(() => {
      const account = obtainAccount(backend, keys, baseUrl, apiKey);
      const agents = allAgents(backend);
      const conflicts = models
        .filter(({ name }) => overwriteModels.includes(name))
        .flatMap(({ name }) => agentsUsing(agents, { name, ...account }));
      if (conflicts.length > 0 && !force) refuse("MODEL_IN_USE", { conflicts });
      const imported = models.map(({ icon = "", labels = [], ...model }) => {
        const replaced = namesake(backend, { ...model, ...account });
        if (replaced && !force && !overwriteModels.includes(model.name)) refuse("MODEL_EXISTS");
        const stored = { id: replaced?.id ?? randomUUID(), icon, labels, ...model, ...service, ...account };
        saveModel(backend, stored);
        return forPages(keys, stored);
      });
      return { models: imported };
    });
  },

  async changeModel(backend, { params, body: { apiKey, contextWindow, ...change } }) {
    const keys = await backend.keys.unlock();
    const before = modelById(backend, params.id);
    const { baseUrl = before.baseUrl } = change;
    const key = apiKey ?? storedKeyFor(keys, before, baseUrl);
    return backend.store.transaction(() => {
      restoreLostKey(keys, before, baseUrl, key);
      const window = contextWindow !== undefined && { contextWindow: contextWindow ?? undefined };
      const after = { ...before, ...change, ...window, ...obtainAccount(backend, keys, baseUrl, key) };
      if ((namesake(backend, after) ?? after).id !== after.id) refuse("MODEL_EXISTS");
      saveModel(backend, after);
      replaceModel(backend, before, after);
      return forPages(keys, after);
    });
  },

  deleteModel(backend, { params }) {
    const model = modelById(backend, params.id);
    backend.store.transaction(() => {
      backend.store.run("DELETE FROM models WHERE id = ?", model.id);
      replaceModel(backend, model, undefined);
    });
    return { ok: true };
  },

  async testModel(backend, { body: { id, apiKey, ...form } }) {
    const keys = await backend.keys.unlock();
    const stored = id === undefined ? undefined : modelById(backend, id);
    const { protocol, baseUrl, name } = { ...stored, ...form };
    if (!protocol || !baseUrl || !name) return refuse("INVALID_REQUEST");
    return testConnection(backend, {
      protocol,
      baseUrl,
      model: name,
      apiKey: apiKey ?? (stored ? storedKeyFor(keys, stored, baseUrl) : ""),
    });
  },

  async findDuplicateModel(backend, { body: { name, baseUrl, apiKey } }) {
    const keys = await backend.keys.unlock();
    const named = allModels(backend).filter((model) => model.name === name);
    const exact = named.find((model) => isOfAccount(keys, model, baseUrl, apiKey));
    const existing = exact ?? named[0];
    return existing
      ? { kind: exact ? "exact_duplicate" : "same_name", existing: forPages(keys, existing) }
      : { kind: "none" };
  },
} satisfies Partial<Handlers>;

function namesake(
  backend: Backend,
  { name, accountRef }: Pick<StoredModel, "name" | "accountRef">,
): StoredModel | undefined {
  return allModels(backend).find((model) => model.name === name && model.accountRef === accountRef);
}

/** Replaces a model in the threads and experts that use it, and deletes its key if nothing needs that any more. */
function replaceModel(backend: Backend, before: StoredModel, after: StoredModel | undefined): void {
  for (const { id, preferredModel, preferredModelAccountRef = before.accountRef } of allThreads(backend)) {
    if (preferredModel !== before.name || preferredModelAccountRef !== before.accountRef) continue;
    changeThread(backend, id, { preferredModel: after?.name, preferredModelAccountRef: after?.accountRef });
  }
  // If the model was deleted, the expert's form shows that, so experts aren't changed.
  if (after) moveExpertsToModel(backend, before, after);
  dropUnusedAccount(backend, before.accountRef);
}
