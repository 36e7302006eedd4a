/** The models of the maker's own service, in editions that have it. */
import { useEffect, useState } from "react";
import { z } from "zod";
import { BackendError, callBackend } from "../../backend-access/index.ts";
import { t } from "./texts.ts";

const CHAT = "文本生成";
const VISION = "图像理解";
const EMBEDDING = "向量";

/**
 * The families of models. The first one that fits counts, so a developer's special models come before the general ones.
 */
const FAMILIES: readonly Family[] = [
  {
    pattern: /deepseek.*(r1|reasoner)/,
    developer: "深度求索",
    labels: ["深度思考"],
    description: "先推理再回答，适合复杂问题",
  },
  { pattern: /deepseek/, developer: "深度求索", labels: [CHAT], description: "通用对话与写作，擅长中文和代码" },
  { pattern: /qwen.*(vl|omni)/, developer: "通义千问", labels: [VISION], description: "能看图片和截图" },
  { pattern: /qwen.*coder/, developer: "通义千问", labels: ["代码"], description: "擅长编写和修改代码" },
  { pattern: /qwen.*embed/, developer: "通义千问", labels: [EMBEDDING] },
  { pattern: /qwen|qwq/, developer: "通义千问", labels: [CHAT], description: "通用对话与写作" },
  { pattern: /glm.*v(?![a-z0-9])/, developer: "智谱", labels: [VISION], description: "能看图片和截图" },
  { pattern: /glm/, developer: "智谱", labels: [CHAT], description: "通用对话与写作，擅长调用工具" },
  { pattern: /kimi|moonshot/, developer: "月之暗面", labels: ["长文本"], description: "擅长阅读长篇材料" },
  { pattern: /minimax|abab/, developer: "MiniMax", labels: [CHAT] },
  { pattern: /doubao/, developer: "豆包", labels: [CHAT] },
  { pattern: /bge|embedding/, developer: "", labels: [EMBEDDING] },
];

const text = z.string().trim().catch("");
const EntrySchema = z.object({
  id: z.string().trim().min(1),
  name: text,
  baseUrl: z.url(),
  isReasoning: z.boolean().catch(false),
  contextLength: text,
  modelSeries: text,
  description: text,
  isSubscribed: z.boolean().optional().catch(undefined),
});

export interface MarketModel {
  /** The id that the service uses for the model. */
  readonly id: string;
  readonly name: string;
  readonly baseUrl: string;
  readonly labels: readonly string[];
  readonly description: string;
  /** The company that has developed the model. */
  readonly developer: string;
  /** Whether the person's account includes the model. Absent if the service doesn't say. */
  readonly isSubscribed?: boolean;
}

export function normalizePlatformModel(raw: unknown): MarketModel[] {
  const entry = EntrySchema.safeParse(raw).data;
  if (!entry) return [];
  const { id, name, baseUrl, isReasoning, contextLength, modelSeries, description, isSubscribed } = entry;
  const facts = factsOf(id, name);
  const told = [...(facts?.labels ?? []), isReasoning ? "深度思考" : "", contextLength, modelSeries];
  return [
    {
      id,
      name: name || id,
      baseUrl,
      labels: [...new Set(told)].filter(Boolean),
      description: description || facts?.description || "",
      developer: facts?.developer ?? "",
      ...(isSubscribed !== undefined && { isSubscribed }),
    },
  ];
}

/** Loads the models. Of two entries with the same id, the later one replaces the earlier. */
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

/** Facts about a model that the service doesn't tell. */
interface ModelFacts {
  readonly developer: string;
  readonly labels: readonly string[];
  readonly description?: string;
}

interface Family extends ModelFacts {
  readonly pattern: RegExp;
}

/** Finds the facts by the model's id, or else by its name. */
function factsOf(...names: readonly string[]): ModelFacts | undefined {
  const keys = names.map((name) => name.toLowerCase());
  return keys.flatMap((key) => FAMILIES.find(({ pattern }) => pattern.test(key)) ?? [])[0];
}
