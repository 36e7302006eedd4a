/** A "@" or "/" before the caret, with the text after it, which opens a list of suggestions. */
export interface Trigger {
  readonly kind: "mention" | "path";
  /** The position of the sign. */
  readonly start: number;
  readonly end: number;
  readonly query: string;
}

/** Finds a mention that is being typed. Chinese input methods type the full-width "＠". Mail addresses don't count. */
export function detectMention(text: string, caret: number): Trigger | undefined {
  const query = /(?<![\w.+-])[@＠]([^\s@＠]{0,30})$/.exec(text.slice(Math.max(0, caret - 40), caret))?.[1];
  return query === undefined ? undefined : { kind: "mention", start: caret - query.length - 1, end: caret, query };
}

export function detectPathCompletion(text: string, caret: number): Trigger | undefined {
  if (/\S/.test(text.charAt(caret))) return undefined;
  const word =
    text
      .slice(Math.max(0, caret - 300), caret)
      .split(/\s/)
      .at(-1) ?? "";
  const slash = word.lastIndexOf("/");
  const query = word.slice(slash + 1);
  // The person is typing a path or an address, a date, or something like "and/or".
  const isOwn = /^[.~]|\/|[\w:]$/.test(word.slice(0, slash));
  return slash < 0 || isOwn ? undefined : { kind: "path", start: caret - query.length - 1, end: caret, query };
}
