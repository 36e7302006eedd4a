/** Text that is read aloud. The answer is an event stream, each event one of these as JSON. */
import { z } from "zod";

const SPEECH_MAX_LENGTH = 100_000;

export const SpeechRequestSchema = z.object({
  text: z.string().min(1).max(SPEECH_MAX_LENGTH),
  /** Whose voice speaks. */
  agentId: z.string().optional(),
});
export type SpeechRequest = z.infer<typeof SpeechRequestSchema>;

export const SpeechEventSchema = z.discriminatedUnion("type", [
  /** Each is a sound by itself. A format other than "mp3" means WAV. */
  z.object({ type: z.literal("chunk"), audioBase64: z.string(), format: z.string() }),
  z.object({ type: z.literal("done") }),
  z.object({ type: z.literal("error"), error: z.string().optional() }),
]);
export type SpeechEvent = z.infer<typeof SpeechEventSchema>;
