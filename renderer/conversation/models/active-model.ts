/** The model that answers the next message. */
import { findModel, type ModelConfig } from "../../../shared/conversation/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { changeThread, useThread } from "../threads/index.ts";
import { changeModels, useModels } from "./model-list.ts";

export function useActiveModel(threadId?: string): ModelConfig | undefined {
  const { models, chosenId } = useModels();
  const thread = useThread(threadId);
  return (
    findModel(models, thread?.preferredModel, thread?.preferredModelAccountRef) ??
    models.find(({ id }) => id === chosenId) ??
    models[0]
  );
}

export function chooseModel(threadId: string | undefined, { id, name, accountRef }: ModelConfig): void {
  const choose = () => callBackend("chooseModel", { params: { id } });
  changeModels(() => ({ chosenId: id }), choose).catch(reportErrorToast);
  if (!threadId) return;
  changeThread(threadId, { preferredModel: name, preferredModelAccountRef: accountRef }).catch(reportErrorToast);
}
