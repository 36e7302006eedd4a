/** Rewording of a request by a model before the person sends it. The answer has a JSON record on each line. */
import { z } from "zod";
import { CodedError, isRecord } from "../../index.ts";

const PROMPT_MAX_LENGTH = 20_000;

export const PolishRequestSchema = z
  .object({
    prompt: z.string().trim().max(PROMPT_MAX_LENGTH),
    /** The contents of the chips before the text. If the prompt is empty, the request is written from these alone. */
    purpose: z.array(z.string().trim().min(1).max(200)).max(20).optional(),
    /** The agent that will answer. Its own model is preferred to the given one. */
    agentId: z.string().optional(),
    model: z.string().optional(),
    accountRef: z.string().optional(),
  })
  .refine(({ prompt, purpose = [] }) => prompt !== "" || purpose.length > 0);
export type PolishRequest = z.infer<typeof PolishRequestSchema>;

const PolishEventSchema = z.discriminatedUnion("type", [
  /** `roleId` is the agent that will receive the request. */
  z.object({ type: z.literal("start"), roleId: z.string() }),
  z.object({ type: z.literal("delta"), text: z.string() }),
  z.object({
    type: z.literal("complete"),
    polishedPrompt: z.string().regex(/\S/),
    roleId: z.string(),
    model: z.looseObject({}),
    usage: z.looseObject({}).optional(),
    timing: z.looseObject({}),
  }),
  z.object({
    type: z.literal("error"),
    error: z.object({ code: z.string(), message: z.string(), requestId: z.string().optional() }),
  }),
]);
export type PolishEvent = z.infer<typeof PolishEventSchema>;

/** The message is a sentence for people, unless the code says that the stream itself was invalid. */
export class PromptPolishError extends CodedError {}
export const BROKEN_STREAM = "BROKEN_STREAM";

export function parsePromptPolishEvent(value: unknown): PolishEvent {
  if (!isRecord(value) || typeof value.type !== "string")
    throw new PromptPolishError(BROKEN_STREAM, "Prompt polish stream event is invalid");
  const { data } = PolishEventSchema.safeParse(value);
  if (!data) throw new PromptPolishError(BROKEN_STREAM, `Unknown prompt polish stream event: ${value.type}`);
  return data;
}
