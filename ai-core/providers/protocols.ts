import { ANTHROPIC } from "./anthropic.ts";
import { type Dialect, dialectOf } from "./dialects.ts";
import { GEMINI } from "./gemini.ts";
import { OPENAI } from "./openai.ts";
import type { ModelConnection, Protocol } from "./protocol.ts";
import { RESPONSES } from "./responses.ts";

const PROTOCOLS: Record<Dialect["wording"], Protocol> = {
  openai: OPENAI,
  responses: RESPONSES,
  anthropic: ANTHROPIC,
  gemini: GEMINI,
};

export function protocolOf(connection: ModelConnection): Protocol {
  return PROTOCOLS[dialectOf(connection).wording];
}
