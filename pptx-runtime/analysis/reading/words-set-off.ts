/** Lists the highlighted words of a page for agents, which read texts without their formats. */
import { shortened } from "../../../shared/index.ts";
import { type DressedRun, stressedIn } from "../../file/portable.ts";

interface WrittenText {
  readonly id: string;
  readonly paragraphs?: readonly { readonly runs: readonly DressedRun[] }[];
}

/** In characters: longer stretches of highlighted text are shortened, since agents only need to find them. */
const MAX_WORDS = 60;
/** Only the author of a new wording can tell which of its words replace the highlighted ones. */
const ADVICE =
  "Set off by bold type or colour; in a new wording, put ** around the words that say the same, and they keep these looks: ";

export function formatWordsSetOff(texts: readonly WrittenText[]): string | undefined {
  const listed = texts.flatMap(({ id, paragraphs = [] }) => {
    const words = paragraphs.flatMap(({ runs }) =>
      stressedIn(runs).map(({ text }) => shortened(text.trim(), MAX_WORDS)),
    );
    return words.length > 0 ? `${id} ${words.map((each) => JSON.stringify(each)).join(", ")}` : [];
  });
  return listed.length > 0 ? ADVICE + listed.join("; ") : undefined;
}
