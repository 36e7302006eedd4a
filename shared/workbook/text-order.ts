const CHINESE = /\p{Script=Han}/u;
const LETTER = /\p{L}/u;

const isSign = (text: string) => Number(text.startsWith("々"));

function characterAt(text: string, at: number): string {
  return String.fromCodePoint(text.codePointAt(at) ?? 0);
}

/**
 * Compares signs first, then digits, Latin letters, and Chinese by its pronunciation. The collator alone would put
 * Latin letters last.
 */
function inOrder({ compare }: Intl.Collator): (one: string, other: string) => number {
  function lettersFirst(one: string, other: string): number {
    if (!CHINESE.test(one) && !CHINESE.test(other)) return 0;
    const length = Math.min(one.length, other.length);
    let at = 0;
    while (at < length && (one[at] === other[at] || compare(one.charAt(at), other.charAt(at)) === 0)) at++;
    if (at === length) return 0;
    const [here, there] = [characterAt(one, at), characterAt(other, at)];
    if (!LETTER.test(here) || !LETTER.test(there)) return 0;
    return Number(CHINESE.test(here)) - Number(CHINESE.test(there));
  }
  // The repetition mark comes last, since people search for it to find the last text of a column.
  return (one, other) => isSign(one) - isSign(other) || lettersFirst(one, other) || compare(one, other);
}

/** The order of texts for agents and in pivot tables, which is the same on every machine. A2 comes before A10. */
export const compareTexts = inOrder(new Intl.Collator("zh", { numeric: true, sensitivity: "base" }));

/** The order of texts in formulas and sorted lists, as in other programs. A10 comes before A2. */
export const compareTextsInFormulas = inOrder(new Intl.Collator("zh", { sensitivity: "base" }));

/** The order for "<" and ">", also in criteria. Only texts that differ in nothing but case are equal. */
export function compareTextValues(one: string, other: string): number {
  const [text, wanted] = [one.toLowerCase(), other.toLowerCase()];
  return text === wanted ? 0 : compareTextsInFormulas(text, wanted) || (text < wanted ? -1 : 1);
}
