/** Names the words of a page that are set off from their texts, since agents read these without their formats. */
import { type DressedRun, stressedIn } from "../../file/portable.ts";
import { clip } from "../wording.ts";

interface WrittenText {
  readonly id: string;
  readonly paragraphs?: readonly { readonly runs: readonly DressedRun[] }[];
}

/** In characters: enough to find the words in their text. */
const MAX_WORDS = 60;
/** Who rewrites a text has to know the words: nobody else can tell which of the new ones say the same. */
const ADVICE =
  "Set off by bold type or colour; in a new wording, put ** around the words that say the same, and they keep these looks: ";

export function formatWordsSetOff(texts: readonly WrittenText[]): string | undefined {
  const listed = texts.flatMap(({ id, paragraphs = [] }) => {
    const words = paragraphs.flatMap(({ runs }) => stressedIn(runs).map(({ text }) => clip(text.trim(), MAX_WORDS)));
    return words.length > 0 ? `${id} ${words.map((each) => JSON.stringify(each)).join(", ")}` : [];
  });
  return listed.length > 0 ? ADVICE + listed.join("; ") : undefined;
}
