/**
 * Keeps what a person has typed into the password fields of a form. The model gets it for one answer. Everywhere else
 * it is replaced by its name: in the thread, in the model's transcript, and in whatever the model repeats.
 */
import type { AgentMessage, AgentTransport, JsonObject, JsonValue } from "../../ai-core/index.ts";

declare module "../base/state.ts" {
  interface Backend {
    /** The secrets of messages whose turn hasn't begun, by message id. They are never written to disk. */
    readonly secrets: Map<string, Secrets>;
  }
}

export type Secrets = Readonly<Record<string, string>>;

/** The minimum length of values that are hidden. Shorter ones could be ordinary words. */
const MIN_HIDDEN_LENGTH = 4;

export class TurnSecrets {
  readonly #values = new Map<string, string>();

  add(secrets: Secrets = {}): void {
    for (const [name, value] of Object.entries(secrets)) this.#values.set(name, value);
  }

  hide(text: string): string {
    return this.#hidden().reduce((shown, [name, value]) => shown.replaceAll(value, () => name), text);
  }

  hideIn(input: JsonObject): JsonObject {
    return withTexts(input, (text) => this.hide(text));
  }

  /** Puts the secrets back into the input of a tool to which the model passes them. */
  revealIn(input: JsonObject): JsonObject {
    const reveal = (text: string) =>
      [...this.#values].reduce((t, [name, value]) => t.replaceAll(name, () => value), text);
    return withTexts(input, reveal);
  }

  /**
   * Removes the thoughts that contain a secret. They can't be changed, since their provider has signed them, and later
   * turns don't need them.
   */
  withoutThoughts(messages: readonly AgentMessage[]): AgentMessage[] {
    return messages.map((message) => {
      if (message.role !== "assistant" || !message.thoughts?.some(({ text }) => this.hide(text) !== text))
        return message;
      const { thoughts: _, ...rest } = message;
      return rest;
    });
  }

  /** Wraps the connection to a model, so that secrets are replaced in both directions. */
  around(transport: AgentTransport): AgentTransport {
    return {
      stream: (request, callbacks) => {
        const text = this.#hiding(callbacks.onDelta);
        const thinking = this.#hiding((piece) => callbacks.onThinking?.(piece));
        const hideIn = (input: JsonObject) => this.hideIn(input);
        const flush = () => {
          thinking.flush();
          text.flush();
        };
        return transport.stream(
          { ...request, system: request.system + this.#prompt() },
          {
            ...callbacks,
            onDelta: text.add,
            onThinking: thinking.add,
            onToolCall(call) {
              flush();
              callbacks.onToolCall({ ...call, input: hideIn(call.input) });
            },
            onDone() {
              flush();
              callbacks.onDone();
            },
            onError(error) {
              flush();
              callbacks.onError(error);
            },
          },
        );
      },
    };
  }

  /** The secrets, sorted by length with the longest first, since one may contain another. */
  #hidden(): [name: string, value: string][] {
    return [...this.#values]
      .filter(([, value]) => value.length >= MIN_HIDDEN_LENGTH)
      .sort(([, one], [, other]) => other.length - one.length);
  }

  #prompt(): string {
    if (this.#values.size === 0) return "";
    const lines = Array.from(this.#values, ([name, value]) => `${name} stands for ${JSON.stringify(value)}`);
    return `\n\nThe person typed these secrets into a form. You know them for this answer only. Use them for what was asked, and never repeat them.\n${lines.join("\n")}`;
  }

  /**
   * Replaces secrets in a streamed text. One may arrive in pieces, so an end that could be the beginning of a secret is
   * held back.
   */
  #hiding(pass: (text: string) => void) {
    let held = "";
    const release = (text: string) => text && pass(text);
    return {
      add: (piece: string) => {
        const text = this.hide(held + piece);
        const start = this.#possibleStart(text);
        held = text.slice(start);
        release(text.slice(0, start));
      },
      flush: () => {
        release(held);
        held = "";
      },
    };
  }

  #possibleStart(text: string): number {
    const values = this.#hidden().map(([, value]) => value);
    const longest = Math.max(0, ...values.map((value) => value.length - 1));
    for (let start = Math.max(0, text.length - longest); start < text.length; start++) {
      if (values.some((value) => value.startsWith(text.slice(start)))) return start;
    }
    return text.length;
  }
}

function withTexts(input: JsonObject, change: (text: string) => string): JsonObject {
  const visit = (value: JsonValue): JsonValue => {
    if (typeof value === "string") return change(value);
    if (Array.isArray(value)) return value.map(visit);
    return value && typeof value === "object" ? withTexts(value, change) : value;
  };
  return Object.fromEntries(Object.entries(input).map(([key, value]) => [key, visit(value)]));
}
