/** Finds and replaces text. Every step searches the document again, because it may have been changed by anybody. */
import { createStore } from "zustand";
import type { SearchableText, TextAddress } from "../../../../pptx-runtime/contract/index.ts";
import { escapeRegExp, groupBy, isSameJson } from "../../../../shared/index.ts";
import { api, editDeck, editor, goToSlide, inOneStep, setStatus, settle } from "../../editor/index.ts";
import { beginTextEditing, endTextEditing } from "../begin.ts";
import { rewriteTexts } from "../document-text.ts";
import { replaceRange, type TextRange } from "../model/paragraphs.ts";
import { t } from "./texts.ts";

interface SearchState extends Search {
  readonly mode: "find" | "replace" | null;
  /** The number of times that the bar was opened. It takes the focus each time. */
  readonly requests: number;
  readonly replace: string;
  readonly matches: readonly Match[];
  /** The index of the current match, or -1 before the first. */
  readonly index: number;
}

export const search = createStore<SearchState>(() => ({
  mode: null,
  requests: 0,
  find: "",
  replace: "",
  matchCase: false,
  matches: [],
  index: -1,
}));

export async function refreshMatches(): Promise<void> {
  const texts = await api.getSearchableTexts();
  search.setState((state) => {
    const matches = findMatches(texts, state);
    return { matches, index: matches.findIndex((match) => isSameJson(match, state.matches[state.index])) };
  });
}

async function repeatSearch(): Promise<SearchState> {
  await settle();
  await refreshMatches();
  return search.getState();
}

function show(place: number): void {
  const { matches } = search.getState();
  const index = (place + matches.length) % matches.length;
  const match = matches[index];
  if (!match) return;
  const { address, paragraph, from, to } = match;
  search.setState({ index });
  goToSlide(address.slideIndex ?? 0);
  beginTextEditing({ sourceId: address.sourceId, ...address.cell }, { paragraph, from, to });
}

/** Shows the next or the previous match. The first search begins on the current slide. */
export async function findNext(step: 1 | -1): Promise<void> {
  const { matches, index } = await repeatSearch();
  const first = Math.max(
    0,
    matches.findIndex(({ address }) => (address.slideIndex ?? 0) >= editor.getState().current),
  );
  show(index >= 0 ? index + step : first + Math.min(step, 0));
}

async function replaceMatches(matches: readonly Match[], replacement: string): Promise<void> {
  for (const [, onSlide] of groupBy(matches, ({ address }) => address.slideIndex)) {
    const inText = groupBy(onSlide, ({ address }) => address);
    const isWritten = await rewriteTexts([...inText.keys()], (paragraph, index, address) =>
      (inText.get(address) ?? [])
        .filter((match) => match.paragraph === index)
        .reduceRight((text, match) => replaceRange(text, match, replacement), paragraph),
    );
    if (!isWritten) throw new Error(t.notReplaced());
  }
}

/** Replaces the current match. If there is none yet, the first match is only shown. */
export async function replaceOne(): Promise<void> {
  const { matches, index, replace } = await repeatSearch();
  const match = matches[index];
  if (!match) return findNext(1);
  endTextEditing();
  await replaceMatches([match], replace);
  const remaining = (await repeatSearch()).matches;
  // The position is counted from the end, since the replacement may contain the search text.
  show(remaining.length - (matches.length - 1 - index));
}

export async function replaceAll(): Promise<void> {
  const { matches, find, replace, matchCase } = await repeatSearch();
  if (matches.length === 0) return;
  endTextEditing();
  // The document's own search replaces all matches in one edit, however large the deck is. It doesn't find matches that
  // span several runs, though.
  if (matches.some(({ spansRuns }) => spansRuns)) await inOneStep(() => replaceMatches(matches, replace));
  else if (!(await editDeck(() => api.findReplace({ find, replace, matchCase })))) throw new Error(t.notReplaced());
  setStatus(t.replaced({ count: matches.length }));
}

/** The search text and its options. Matches may span several runs. */
interface Search {
  readonly find: string;
  readonly matchCase: boolean;
}

interface Match extends TextRange {
  /** The text that contains the match. All matches in one text share the same object. */
  readonly address: TextAddress;
  readonly spansRuns: boolean;
}

function findMatches(texts: readonly SearchableText[], { find, matchCase }: Search): Match[] {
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
