/** Reading texts aloud. The answer is an event stream with one of these events as JSON in each message. */
import { z } from "zod";

const SPEECH_MAX_LENGTH = 100_000;

export const SpeechRequestSchema = z.object({
  text: z.string().min(1).max(SPEECH_MAX_LENGTH),
  /** The agent whose voice is used. */
  agentId: z.string().optional(),
});
export type SpeechRequest = z.infer<typeof SpeechRequestSchema>;

export const SpeechEventSchema = z.discriminatedUnion("type", [
  /** Each chunk is a complete sound. Formats other than "mp3" are WAV. */
  z.object({ type: z.literal("chunk"), audioBase64: z.string(), format: z.string() }),
  z.object({ type: z.literal("done") }),
  z.object({ type: z.literal("error"), error: z.string().optional() }),
]);
export type SpeechEvent = z.infer<typeof SpeechEventSchema>;
