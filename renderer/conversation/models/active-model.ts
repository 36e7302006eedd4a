/** The model that the next message goes to. */
import { z } from "zod";
import { findModel, type ModelConfig } from "../../../shared/conversation/index.ts";
import { storedState } from "../base/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { changeThread, useThread } from "../threads/index.ts";
import { useModels } from "./model-list.ts";

/** The one that was chosen last, which new threads begin with. */
const useDefaultModelId = storedState("quorvel-default-model", z.string(), "");

export function useActiveModel(threadId?: string): ModelConfig | undefined {
  const { models } = useModels();
  const thread = useThread(threadId);
  const defaultId = useDefaultModelId();
  return (
    findModel(models, thread?.preferredModel, thread?.preferredModelAccountRef) ??
    models.find(({ id }) => id === defaultId) ??
    models[0]
  );
}

export function chooseModel(threadId: string | undefined, { id, name, accountRef }: ModelConfig): void {
  useDefaultModelId.setState(id);
  if (!threadId) return;
  changeThread(threadId, { preferredModel: name, preferredModelAccountRef: accountRef }).catch(reportErrorToast);
}
