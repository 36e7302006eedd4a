/** Emphasis within emphasis, and strikes within strikes, cost the parser more than the square of their depth. */
import type { Construct, Event, Extension, TokenizeContext } from "micromark-util-types";
import { maxOf } from "../../../shared/index.ts";

/** Nobody means more; a model that repeats itself writes thousands. */
const MAX_DEPTH = 50;

/** The constructs that pair runs of marks once a paragraph has been read, by the code of the mark. */
const PAIRED = [
  { code: 42, runs: "attentionSequence" },
  { code: 95, runs: "attentionSequence" },
  { code: 126, runs: "strikethroughSequenceTemporary" },
] as const;

interface Opener {
  readonly run: Event[1];
  readonly mark: string;
  length: number;
  /** How deep the spans go that stand behind it. */
  depth: number;
}

/** Reads these marks as the given extensions do, but that no more than so many spans stand within each other. */
export function withShallowSpans(extensions: readonly Extension[]): Extension {
  const text: Record<number, Construct> = {};
  for (const { code, runs } of PAIRED) {
    const construct = extensions.flatMap((one) => one.text?.[code] ?? []).at(-1);
    if (!construct?.resolveAll) continue;
    const { resolveAll } = construct;
    text[code] = {
      ...construct,
      resolveAll(events, context) {
        flatten(events, context, runs);
        return resolveAll(events, context);
      },
    };
  }
  // Also what stands in the words of a link.
  return { text, insideSpan: { null: Object.values(text) } };
}

/** Pairs the runs much as the parser is about to, and makes plain text of those that would go too deep. */
function flatten(events: readonly Event[], context: TokenizeContext, runs: string): void {
  const openers: Opener[] = [];
  for (const [kind, run] of events) {
    if (kind !== "enter" || run.type !== runs) continue;
    const mark = context.sliceSerialize(run).charAt(0);
    let length = run.end.offset - run.start.offset;
    while (run._close && length > 0) {
      const at = openers.findLastIndex((one) => one.mark === mark);
      const opener = openers[at];
      if (!opener) break;
      const used = Math.min(length, opener.length);
      const within = openers.slice(at).map((one) => one.depth);
      const depth = maxOf(within, 0) + Math.ceil(used / 2);
      openers.length = at;
      if (depth > MAX_DEPTH) {
        Object.assign(opener.run, { _open: false });
        Object.assign(run, { _open: false, _close: false });
        length = 0;
      } else {
        length -= used;
        opener.length -= used;
        opener.depth = depth;
        if (opener.length > 0) openers.push(opener);
      }
      const outer = openers.at(-1);
      if (outer) outer.depth = Math.max(outer.depth, Math.min(depth, MAX_DEPTH));
    }
    if (run._open && length > 0) openers.push({ run, mark, length, depth: 0 });
  }
}
