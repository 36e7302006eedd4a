/** Formats superscripts and subscripts, so that 10⁶ doesn't become 106. */

const RAISED = new Map(pairs("0123456789+-−=()ni", "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ⁿⁱ"));
const LOWERED = new Map(pairs("0123456789+-−=()aeoxhklmnpstijruv", "₀₁₂₃₄₅₆₇₈₉₊₋₋₌₍₎ₐₑₒₓₕₖₗₘₙₚₛₜᵢⱼᵣᵤᵥ"));

/** Matches superscripts that can't be mistaken for an exponent: 1st, Acme™, and citations such as [3]. */
const NO_POWER = /^(?:st|nd|rd|th|tm|sm|[®™©℠*†‡§]+|\[.*\]|[①-⑳]+)$/i;
/** The maximum length of a superscript. Longer texts are only raised for their appearance. */
const MAX_LENGTH = 24;

function pairs(from: string, to: string): [string, string][] {
  const signs = [...to];
  return [...from].map((char, at) => [char, signs[at] ?? char]);
}

export function raisedText(text: string): string {
  return NO_POWER.test(text.trim()) ? text : shifted(text, RAISED, "^");
}

export function loweredText(text: string): string {
  return shifted(text, LOWERED, "_");
}

function shifted(text: string, signs: ReadonlyMap<string, string>, mark: string): string {
  const words = text.trim();
  if (words === "" || words.length > MAX_LENGTH) return text;
  const characters = [...words];
  if (characters.every((char) => signs.has(char) || /[,;， ]/.test(char)))
    return text.replace(words, () => characters.map((char) => signs.get(char) ?? char).join(""));
  return text.replace(words, () => mark + (characters.length === 1 ? words : `(${words})`));
}
