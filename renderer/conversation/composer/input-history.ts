/** Short messages that were sent before, to finish a sentence that begins like one. */
import { z } from "zod";
import { redactSensitiveText } from "../../rich-content/index.ts";
import { storedState } from "../base/index.ts";

const LIMIT = 50;
const MAX_LENGTH = 120;
const MIN_TYPED = 3;

const useHistory = storedState("quorvel-input-history", z.array(z.string()), []);

export function rememberInput(text: string): void {
  if (!text || text.length > MAX_LENGTH || /\n|\[\[/.test(text) || redactSensitiveText(text) !== text) return;
  useHistory.setState((earlier) => [text, ...earlier.filter((other) => other !== text)].slice(0, LIMIT), true);
}

/** The rest of the latest one that begins with `typed`. */
export function useSuggestionAfter(typed: string): string {
  const history = useHistory();
  if (typed.length < MIN_TYPED) return "";
  return history.find((text) => text.startsWith(typed))?.slice(typed.length) ?? "";
}
