import { sumOf } from "../../shared/index.ts";
import type { AgentImage, AgentMessage } from "../messages.ts";
import type { HistoryOptions } from "./contract.ts";

/** What a call or a result costs beside its content. */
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

/** A picture whose size cannot be told puts the history over any budget. */
function mediaSize(image: AgentImage, { mediaHistory }: HistoryOptions): number {
  try {
    const size = mediaHistory ? mediaHistory.logicalBytes(image) : image.base64.length;
    return Number.isSafeInteger(size) && size >= 0 ? size : Number.MAX_SAFE_INTEGER;
  } catch {
    return Number.MAX_SAFE_INTEGER;
  }
}

/** By code unit, which overstates the rare pairs and spares encoding the text. */
function utf8Size(text: string): number {
  let size = text.length;
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at);
    if (unit >= 0x80) size += unit >= 0x800 ? 2 : 1;
  }
  return size;
}
