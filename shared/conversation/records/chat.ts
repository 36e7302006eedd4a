/** A message as a list of content items, the form that other programs send. */
import { z } from "zod";
import { agentIdSchema } from "../agents/registry.ts";

const filled = z.string().min(1);
const instant = z.union([z.date(), z.string(), z.number()]).pipe(z.coerce.date());

export const MessageSenderSchema = z.discriminatedUnion("type", [
  z.object({ type: z.literal("user"), userId: filled }),
  z.object({ type: z.literal("agent"), agentId: agentIdSchema() }),
]);

export const MessageContentSchema = z.discriminatedUnion("type", [
  z.object({ type: z.literal("text"), text: z.string() }),
  // `fileName` is only displayed. The stored file may have another name.
  z.object({ type: z.literal("image"), url: filled, alt: z.string().optional(), fileName: filled.optional() }),
  z.object({
    type: z.literal("file"),
    url: filled,
    fileName: filled,
    mimeType: z.string().optional(),
    fileSize: z.int().nonnegative().optional(),
  }),
  z.object({
    type: z.literal("code"),
    code: z.string(),
    language: z.string().optional(),
    filename: z.string().optional(),
  }),
  z.object({
    type: z.literal("tool_call"),
    toolName: filled,
    toolId: filled,
    input: z.record(z.string(), z.unknown()),
  }),
  z.object({
    type: z.literal("tool_result"),
    toolId: filled,
    result: z.unknown().optional(),
    isError: z.boolean().optional(),
  }),
]);

export const MessageSchema = z.object({
  id: filled,
  threadId: filled,
  sender: MessageSenderSchema,
  content: z.array(MessageContentSchema),
  status: z.enum(["pending", "streaming", "complete", "error"]),
  createdAt: instant,
  updatedAt: instant,
  metadata: z.record(z.string(), z.unknown()).optional(),
});

export const SendMessageRequestSchema = z.object({
  threadId: filled,
  content: z.array(MessageContentSchema).min(1),
  targetAgentId: agentIdSchema().optional(),
});
