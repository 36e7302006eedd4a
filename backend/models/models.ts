/** Stores the person's models. */
import {
  type AgentRecord,
  findModel,
  type ModelConfig,
  modelOfAgent,
  type Thread,
} from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { readPreference, type UnlockedKeys } from "../store/index.ts";

export interface StoredModel extends Omit<ModelConfig, "keyMissing"> {
  /** Whether the model has a key. One on the person's own computer may need none. */
  readonly hasKey: boolean;
}

/** The models, with the oldest first. */
export function allModels({ store }: Backend): StoredModel[] {
  return store.records("SELECT record FROM models ORDER BY position");
}

export function modelById(backend: Backend, id: string): StoredModel {
  return allModels(backend).find((model) => model.id === id) ?? refuse("MODEL_NOT_FOUND");
}

/**
 * The model for a thread: the expert's own, or else the thread's preferred one, or else the last one that was chosen.
 * Deleted models are skipped. The reply has the name of the model that was used.
 */
export function modelFor(
  backend: Backend,
  thread: Pick<Thread, "preferredModel" | "preferredModelAccountRef">,
  agent: AgentRecord,
): StoredModel | undefined {
  const models = allModels(backend);
  return (
    modelOfAgent(models, agent) ??
    findModel(models, thread.preferredModel, thread.preferredModelAccountRef) ??
    models.find(({ id }) => id === readPreference(backend.store, "chosenModel")) ??
    models[0]
  );
}

/** The model that describes pictures for an expert whose own model can't read them. */
export function pictureModelOf(
  backend: Backend,
  { imageModel, imageAccountRef }: AgentRecord,
): StoredModel | undefined {
  return imageAccountRef ? findModel(allModels(backend), imageModel, imageAccountRef) : undefined;
}

export function saveModel({ store }: Backend, model: StoredModel): void {
  store.save("models", model);
}

/** A model's API key. Undefined if it has been lost. */
export function keyOf(keys: UnlockedKeys, model: StoredModel): string | undefined {
  return model.hasKey ? keys.read(model.accountRef) : "";
}

export function forPages(keys: UnlockedKeys, model: StoredModel): ModelConfig {
  const { hasKey: _, ...shown } = model;
  return { ...shown, keyMissing: keyOf(keys, model) === undefined };
}
