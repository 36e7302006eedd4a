import { sumOf } from "../../shared/index.ts";
import type { AgentImage, AgentMessage } from "../messages.ts";
import { utf8Size } from "../text-size.ts";
import type { HistoryOptions } from "./contract.ts";

/** The size of a call or result without its content. */
const ENVELOPE_BYTES = 40;

export function historySize(history: readonly AgentMessage[], options: HistoryOptions): number {
  return sumOf(history.map((message) => messageSize(message, options)));
}

export function messageSize(message: AgentMessage, options: HistoryOptions): number {
  const pictures = (images: readonly AgentImage[] = []) => sumOf(images.map((image) => mediaSize(image, options)));
  if (message.role === "user") return utf8Size(message.text) + pictures(message.images);
  if (message.role === "tool") {
    return sumOf(message.results.map(({ output, images }) => ENVELOPE_BYTES + utf8Size(output) + pictures(images)));
  }
  const calls = (message.toolCalls ?? []).map(({ input }) => ENVELOPE_BYTES + utf8Size(JSON.stringify(input)));
  const thoughts = (message.thoughts ?? []).map(({ text }) => utf8Size(text));
  return utf8Size(message.text) + sumOf(calls) + sumOf(thoughts);
}

/** A picture of unknown size exceeds any limit. */
function mediaSize(image: AgentImage, { mediaHistory }: HistoryOptions): number {
  try {
    const size = mediaHistory ? mediaHistory.logicalBytes(image) : image.base64.length;
    return Number.isSafeInteger(size) && size >= 0 ? size : Number.MAX_SAFE_INTEGER;
  } catch {
    return Number.MAX_SAFE_INTEGER;
  }
}
