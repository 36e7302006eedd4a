/** The model that the next message goes to. */
import { z } from "zod";
import { findModel, type ModelConfig, type Thread } from "../../../shared/conversation/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { storedState } from "../stored-state.ts";
import { changeThread, findThread, useThread } from "../threads/index.ts";
import { useModels } from "./model-list.ts";

/** The one that was chosen last, which new threads begin with. */
const useDefaultModelId = storedState("quorvel-default-model", z.string(), "");

function pick(models: readonly ModelConfig[], thread: Thread | undefined, defaultId: string): ModelConfig | undefined {
  return (
    findModel(models, thread?.preferredModel, thread?.preferredModelAccountRef) ??
    models.find(({ id }) => id === defaultId) ??
    models[0]
  );
}

export function activeModel(threadId?: string): ModelConfig | undefined {
  return pick(useModels.getState().models, findThread(threadId), useDefaultModelId.getState());
}

export function useActiveModel(threadId?: string): ModelConfig | undefined {
  return pick(useModels().models, useThread(threadId), useDefaultModelId());
}

export function chooseModel(threadId: string | undefined, { id, name, accountRef }: ModelConfig): void {
  useDefaultModelId.setState(id);
  if (!threadId) return;
  changeThread(threadId, { preferredModel: name, preferredModelAccountRef: accountRef }).catch(reportErrorToast);
}
