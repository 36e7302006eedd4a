/** The models of the maker's own service, in editions that have it. */
import { useEffect, useState } from "react";
import { z } from "zod";
import { BackendError, callBackend } from "../../backend-access/index.ts";
import { t } from "./texts.ts";

const text = z.string().trim().catch("");
const EntrySchema = z.object({
  id: z.string().trim().min(1),
  name: text,
  baseUrl: z.url(),
  isReasoning: z.boolean().catch(false),
  contextLength: text,
  modelSeries: text,
});

export interface MarketModel {
  /** As the service calls it. */
  readonly id: string;
  readonly name: string;
  readonly baseUrl: string;
  readonly labels: readonly string[];
}

function normalizePlatformModel(raw: unknown): MarketModel[] {
  const entry = EntrySchema.safeParse(raw).data;
  if (!entry) return [];
  const { id, name, baseUrl, isReasoning, contextLength, modelSeries } = entry;
  const labels = [...new Set([isReasoning ? "深度思考" : "", contextLength, modelSeries])].filter(Boolean);
  return [{ id, name: name || id, baseUrl, labels }];
}

/** Of two entries with one id, the later stands in the place of the earlier. */
async function loadModelMarket(refresh: boolean): Promise<MarketModel[]> {
  const { list, models } = await callBackend("modelMarket", {}, { headers: refresh ? { "x-refresh": "true" } : {} });
  const entries = (list ?? models ?? []).flatMap(normalizePlatformModel);
  return [...new Map(entries.map((model) => [model.id, model])).values()];
}

export function useModelMarketOptions() {
  const [market, setMarket] = useState<{ readonly options?: readonly MarketModel[]; readonly error?: string }>({});
  const [retries, setRetries] = useState(0);
  useEffect(() => {
    setMarket({});
    loadModelMarket(retries > 0).then(
      (options) => setMarket({ options }),
      (error) => setMarket({ error: t.marketFailed({ status: error instanceof BackendError ? error.status : 0 }) }),
    );
  }, [retries]);
  return { ...market, retry: () => setRetries(retries + 1) };
}
