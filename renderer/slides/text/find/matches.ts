/** Where a phrase stands in the deck, also across runs of different formats. */
import type { SearchableText, TextAddress } from "../../../../pptx-runtime/contract/index.ts";
import { escapeRegExp } from "../../../../shared/index.ts";
import type { TextRange } from "../model/paragraphs.ts";

export interface Search {
  readonly find: string;
  readonly matchCase: boolean;
}

export interface Match extends TextRange {
  /** The same record for all matches in one text. */
  readonly address: TextAddress;
  readonly spansRuns: boolean;
}

export function findMatches(texts: readonly SearchableText[], { find, matchCase }: Search): Match[] {
  if (find === "") return [];
  const pattern = new RegExp(escapeRegExp(find), matchCase ? "g" : "gi");
  return texts.flatMap(({ address, paragraphs }) =>
    paragraphs.flatMap((runs, paragraph) => {
      let length = 0;
      const ends = runs.map((text) => {
        length += text.length;
        return length;
      });
      return [...runs.join("").matchAll(pattern)].map(({ index: from, 0: found }) => {
        const to = from + found.length;
        return { address, paragraph, from, to, spansRuns: ends.some((end) => end > from && end < to) };
      });
    }),
  );
}
