/** Many models on a person's own computer write their thoughts at the beginning of the answer, between two tags. */
import type { ModelEvent } from "./protocol.ts";

const OPENING = "<think>";
const CLOSING = "</think>";

/** The length of the text's end that may be the beginning of the tag. */
function lengthOfPart(text: string, tag: string): number {
  for (let length = Math.min(text.length, tag.length - 1); length > 0; length--) {
    if (text.endsWith(tag.slice(0, length))) return length;
  }
  return 0;
}

/** Separates thoughts from the answer, in whatever pieces the text is received. */
export class InlineThinking {
  #place: "before" | "thinking" | "after" | "answer" = "before";
  /** Text that may still become a tag, or the empty lines around one. */
  #held = "";

  take(piece: string): ModelEvent[] {
    if (this.#place === "answer") return [{ type: "delta", text: piece }];
    const text = this.#held + piece;
    this.#held = "";
    if (this.#place === "before") return this.#begin(text);
    if (this.#place === "thinking") return this.#think(text);
    return this.#answer(text.trimStart());
  }

  /** Returns the text that was held back until the end of the stream. */
  end(): ModelEvent[] {
    const text = this.#held;
    this.#held = "";
    return text.trim() ? [{ type: this.#place === "thinking" ? "thinking" : "delta", text }] : [];
  }

  #begin(text: string): ModelEvent[] {
    const start = text.trimStart();
    if (start.startsWith(OPENING)) {
      this.#place = "thinking";
      return this.#think(start.slice(OPENING.length).trimStart());
    }
    if (!OPENING.startsWith(start)) return this.#answer(text);
    this.#held = text;
    return [];
  }

  #think(text: string): ModelEvent[] {
    const end = text.indexOf(CLOSING);
    const said = end < 0 ? text.slice(0, text.length - lengthOfPart(text, CLOSING)) : text.slice(0, end).trimEnd();
    const thinking: ModelEvent[] = said ? [{ type: "thinking", text: said }] : [];
    if (end < 0) {
      this.#held = text.slice(said.length);
      return thinking;
    }
    this.#place = "after";
    return [...thinking, ...this.#answer(text.slice(end + CLOSING.length).trimStart())];
  }

  #answer(text: string): ModelEvent[] {
    if (!text) return [];
    this.#place = "answer";
    return [{ type: "delta", text }];
  }
}
