/** The person's own models. Keys are sent to the backend, but never returned. */
import { z } from "zod";

export const MODEL_PROTOCOLS = ["openai", "anthropic", "gemini"] as const;
export type ModelProtocol = (typeof MODEL_PROTOCOLS)[number];

const ICON_MAX_LENGTH = 300_000;

/** The key is sent in a header. Models on the person's own machine may not need one. */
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
  /** The provider's name for the model. */
  name: z.string().trim().min(1).max(200),
  /** A data URL. Empty if there is no icon. */
  icon: z.string().max(ICON_MAX_LENGTH).optional(),
  labels: z.array(z.string().max(100)).max(20).optional(),
  /** The context window in tokens. */
  contextWindow: z.int().positive().optional(),
});

const providerName = z.string().trim().max(200);

export const ModelConfigSchema = z.object({
  ...EndpointSchema.shape,
  ...ModelSchema.required({ icon: true, labels: true }).shape,
  id: z.string(),
  providerName,
  serviceType: z.string(),
  /** The id that models with the same address and the same key share. */
  accountRef: z.string(),
  apiKeySuffix: z.string(),
  /** The key could not be stored over a restart, and has to be entered again. */
  keyMissing: z.boolean(),
});
export type ModelConfig = z.infer<typeof ModelConfigSchema>;

/** What an editor needs for requests to a model. The key remains in the backend, which forwards the requests. */
export const LentModelSchema = ModelConfigSchema.pick({ id: true, name: true, protocol: true, baseUrl: true });
export type LentModel = z.infer<typeof LentModelSchema>;

/** `path` is added to the address of the model. */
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
  /** The names of models in this account that may be replaced. */
  overwriteModels: z.array(z.string()).optional(),
  force: z.boolean().optional(),
});
export type ModelImport = z.input<typeof ModelImportSchema>;

/** The key may be left out as long as the address has the same host. Null removes the context window. */
export const ModelChangeSchema = z
  .object({ ...EndpointSchema.shape, ...ModelSchema.shape, providerName, apiKey: ApiKeySchema })
  .extend({ contextWindow: ModelSchema.shape.contextWindow.nullable() })
  .partial();

/** Tests a stored model by its `id`, with the changes from the form, or a new one without an id. */
export const ModelTestSchema = ModelChangeSchema.extend({ id: z.string().optional() });

export const ModelTestResultSchema = z.object({
  ok: z.boolean(),
  /** The provider's HTTP status. 504 after a timeout, and 0 if the provider could not be reached. */
  status: z.number(),
  /** The provider's own message. */
  message: z.string(),
  /** The address at which the model answered, if it isn't the given one. */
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

/** Finds a model by its name, in the given account or else in any. */
export function findModel<Model extends Named>(
  models: readonly Model[],
  name: string | undefined,
  accountRef: string | undefined,
): Model | undefined {
  const named = models.filter((model) => model.name === name);
  return named.find((model) => model.accountRef === accountRef) ?? named[0];
}
