/** Limits the nesting of emphasis and strikethrough, for which the parser needs more than quadratic time. */
import type { Construct, Event, Extension, TokenizeContext } from "micromark-util-types";
import { maxOf } from "../../../shared/index.ts";

/** The maximum nesting. More is never intended, but a model that repeats itself can write thousands of levels. */
const MAX_DEPTH = 50;

/** The constructs that match pairs of marks after a paragraph was parsed, by the character codes of the marks. */
const PAIRED = [
  { code: 42, runs: "attentionSequence" },
  { code: 95, runs: "attentionSequence" },
  { code: 126, runs: "strikethroughSequenceTemporary" },
] as const;

interface Opener {
  readonly run: Event[1];
  readonly mark: string;
  length: number;
  /** The nesting depth of the following spans. */
  depth: number;
}

/** Parses these marks like the given extensions, but limits the nesting of spans. */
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
  // Also applied to the text of links.
  return { text, insideSpan: { null: Object.values(text) } };
}

/** Matches the marks in a similar way as the parser will, and turns those that are nested too deeply into text. */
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
