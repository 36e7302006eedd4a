/** The person's own models. A key goes in, and never comes out again. */
import { z } from "zod";

export const MODEL_PROTOCOLS = ["openai", "anthropic", "gemini"] as const;
export type ModelProtocol = (typeof MODEL_PROTOCOLS)[number];

const ICON_MAX_LENGTH = 300_000;

/** A key travels in a header. A model on one's own machine may need none. */
const ApiKeySchema = z
  .string()
  .trim()
  .max(4096)
  .regex(/^[ -~]*$/);

const EndpointSchema = z.object({
  protocol: z.enum(MODEL_PROTOCOLS),
  baseUrl: z
    .url({ protocol: /^https?$/ })
    .max(2048)
    .refine((url) => !/^[^/]*\/\/[^/]*@/.test(url)),
});

const ModelSchema = z.object({
  /** As the provider calls it. */
  name: z.string().trim().min(1).max(200),
  /** A data URL, or empty. */
  icon: z.string().max(ICON_MAX_LENGTH).optional(),
  labels: z.array(z.string().max(100)).max(20).optional(),
  /** In tokens. */
  contextWindow: z.int().positive().optional(),
});

const providerName = z.string().trim().max(200);

export const ModelConfigSchema = z.object({
  ...EndpointSchema.shape,
  ...ModelSchema.required({ icon: true, labels: true }).shape,
  id: z.string(),
  providerName,
  serviceType: z.string(),
  /** Shared by the models that are reached at one address with one key. */
  accountRef: z.string(),
  apiKeySuffix: z.string(),
  /** The key could not be kept over a restart, and has to be entered again. */
  keyMissing: z.boolean(),
});
export type ModelConfig = z.infer<typeof ModelConfigSchema>;

/** What others need to write requests for a model. Its key stays with the backend, which sends them on. */
export const LentModelSchema = ModelConfigSchema.pick({ id: true, name: true, protocol: true, baseUrl: true });
export type LentModel = z.infer<typeof LentModelSchema>;

/** `path` follows the model's address. */
export const LentRequestSchema = z.object({
  path: z
    .string()
    .regex(/^\/(chat\/completions|responses|v1\/messages|models\/[\w.%~-]+:streamGenerateContent\?alt=sse)$/),
  request: z.file(),
});

export const ModelImportSchema = z.object({
  ...EndpointSchema.shape,
  providerName,
  serviceType: z.string().min(1).max(100).default("custom"),
  models: z.array(ModelSchema).min(1).max(100),
  apiKey: ApiKeySchema,
  /** The names that may replace a model which this account has already. */
  overwriteModels: z.array(z.string()).optional(),
  force: z.boolean().optional(),
});
export type ModelImport = z.input<typeof ModelImportSchema>;

/** The key may be left out as long as the address stays on its host. Null takes the context window away. */
export const ModelChangeSchema = z
  .object({ ...EndpointSchema.shape, ...ModelSchema.shape, providerName, apiKey: ApiKeySchema })
  .extend({ contextWindow: ModelSchema.shape.contextWindow.nullable() })
  .partial();

/** A stored model by its `id`, with whatever the form has changed; or, without an id, one that is not stored yet. */
export const ModelTestSchema = ModelChangeSchema.extend({ id: z.string().optional() });

export const ModelTestResultSchema = z.object({
  ok: z.boolean(),
  /** The provider's HTTP status; 504 when it took too long, 0 when it could not be reached. */
  status: z.number(),
  /** The provider's own words. */
  message: z.string(),
  /** Where the model answered, if not at the address that was given. */
  baseUrl: z.string().optional(),
});
export type ModelTestResult = z.infer<typeof ModelTestResultSchema>;

export const DuplicateQuerySchema = z.object({
  name: ModelSchema.shape.name,
  baseUrl: z.string(),
  apiKey: ApiKeySchema,
});

export const DuplicateAnswerSchema = z.object({
  kind: z.enum(["none", "exact_duplicate", "same_name"]),
  existing: ModelConfigSchema.optional(),
});

type Named = Pick<ModelConfig, "name" | "accountRef">;

/** The model of that name in the account, or else in any. */
export function findModel<Model extends Named>(
  models: readonly Model[],
  name: string | undefined,
  accountRef: string | undefined,
): Model | undefined {
  const named = models.filter((model) => model.name === name);
  return named.find((model) => model.accountRef === accountRef) ?? named[0];
}
