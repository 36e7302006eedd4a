import { defineMessages, type Text, textOf } from "./messages.ts";

const t = defineMessages({
  notDone: [
    "操作没有完成，请再试一次。如果仍然不行，请重新打开文件",
    "That could not be done. Try again. If it still fails, open the file anew",
  ],
});

/** An error whose message is for people. The messages of all other errors are for the log or for agents. */
export class UserError extends Error {
  override readonly name: string = "UserError";
  constructor(
    readonly words: Text,
    message: string = textOf(words),
  ) {
    super(message);
  }
}

/** The message for people. An error without one is logged, and `otherwise` is returned. */
export function wordsFor(error: unknown, otherwise: string = t.notDone()): string {
  if (error instanceof UserError) return textOf(error.words);
  console.warn("Something that was asked for has failed:", error);
  return otherwise;
}
