import type { AgentMessage } from "../../ai-core/index.ts";

/**
 * Where each exchange begins in a transcript, given what the person said in it: the question, and what they added. It
 * is searched from its end, since the older exchanges may have gone into its summary; those get nothing.
 */
export function exchangeStarts(
  transcript: readonly AgentMessage[],
  exchanges: readonly (readonly string[])[],
): (number | undefined)[] {
  let end = transcript.length;
  const starts = exchanges.toReversed().map((said) => {
    const start = said.reduceRight(
      (before, text) =>
        transcript.findLastIndex((message, at) => at < before && message.role === "user" && begins(message.text, text)),
      end,
    );
    if (start < 0) return undefined;
    end = start;
    return start;
  });
  return starts.reverse();
}

/** Notes about files, pictures and the editor may follow it. */
function begins(text: string, said: string): boolean {
  const [whole, start] = [text.trimStart(), said.trim()];
  return whole.startsWith(start) && (start ? /^\s*(\n|$)/ : /^(\[|$)/).test(whole.slice(start.length));
}
