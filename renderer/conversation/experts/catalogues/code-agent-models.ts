import { useEffect } from "react";
import { z } from "zod";
import { create } from "zustand";
import { errorMessage } from "../../../../shared/index.ts";
import { apiFetch } from "../../backend-access/index.ts";

const MAX_RETRIES = 3;
const RETRY_PAUSE_MS = 3000;

const answerSchema = z.object({ status: z.literal("ok"), result: z.array(z.unknown()) });
const entrySchema = z
  .object({
    model_name: z.string().trim().min(1),
    modelIcon: z.string().optional().catch(undefined),
    model_parameters: z.object({ model_id: z.string().trim() }).optional().catch(undefined),
  })
  .transform(({ model_parameters, ...model }) => ({
    ...model,
    modelId: model_parameters?.model_id || model.model_name,
  }));

type CodeAgentModel = z.output<typeof entrySchema>;

interface ModelList {
  readonly options: readonly CodeAgentModel[];
  readonly loading: boolean;
  readonly error?: string;
}

const useList = create<ModelList>(() => ({ options: [], loading: false }));
let latest: AbortController | undefined;

/** Loads the models. One that is listed twice keeps its first position and its last values. */
export async function loadCodeAgentModels(): Promise<CodeAgentModel[]> {
  const response = await apiFetch("/api/codeagent/models");
  if (!response.ok) throw new Error(`Dovrin模型列表加载失败 (${response.status})`);
  const answer = answerSchema.safeParse(await response.json().catch(() => undefined)).data;
  if (!answer) throw new Error("Dovrin模型列表响应格式异常");
  const models = answer.result.flatMap((entry) => entrySchema.safeParse(entry).data ?? []);
  return [...new Map(models.map((model) => [model.modelId, model])).values()];
}

async function load(signal: AbortSignal, retriesLeft: number): Promise<void> {
  if (signal.aborted) return;
  useList.setState({ loading: true });
  const outcome = await loadCodeAgentModels().then(
    (options) => ({ options, error: undefined }),
    (error) => ({ error: errorMessage(error) }),
  );
  if (signal.aborted) return;
  useList.setState({ ...outcome, loading: false });
  if (outcome.error && retriesLeft > 0) setTimeout(load, RETRY_PAUSE_MS, signal, retriesLeft - 1);
}

/** Loads the models again. This replaces a load that is under way, and begins with all its retries. */
export function refreshCodeAgentModels(): Promise<void> {
  latest?.abort();
  latest = new AbortController();
  return load(latest.signal, MAX_RETRIES);
}

export function useCodeAgentModels(): ModelList {
  useEffect(() => {
    if (!latest) void refreshCodeAgentModels();
  }, []);
  return useList();
}
