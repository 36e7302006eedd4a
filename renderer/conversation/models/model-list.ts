import type { ModelConfig } from "../../../shared/conversation/index.ts";
import { callBackend, createCatalogue } from "../backend-access/index.ts";
import { stopAll } from "../base/index.ts";
import { registerReconnectCallback } from "../socket/index.ts";

interface ModelList {
  /** All models, the oldest first. */
  readonly models: readonly ModelConfig[];
  /** Whether keys are stored on disk. Otherwise they are lost when the backend stops. */
  readonly keysPersist: boolean;
  /** The id of the model that was chosen last. New threads begin with it. */
  readonly chosenId?: string | undefined;
}

const catalogue = createCatalogue<ModelList>(() => callBackend("listModels"), { models: [], keysPersist: true });

export const useModels = catalogue.useCatalogue;
export const loadModels = catalogue.load;
export const changeModels = catalogue.change;

/**
 * Loads the models, and loads them again after a lost connection, since a restarted backend may have lost their keys.
 */
export function followModels(): () => void {
  return stopAll([catalogue.follow(), registerReconnectCallback(loadModels)]);
}
