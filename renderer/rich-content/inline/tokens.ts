/** Finds the parts of a text that are displayed in a special way. */
import { agentMentionPattern, CHIPS } from "../../../shared/conversation/index.ts";
import { escapeRegExp } from "../../../shared/index.ts";
import type { IconName } from "../../ui-kit/index.ts";

export interface Vocabulary {
  /** The displayed texts of mentions, by the lower-cased text with "@". */
  readonly mentions?: ReadonlyMap<string, string>;
  /** The display names of skills by their lower-cased names. */
  readonly skills?: ReadonlyMap<string, string>;
  readonly quickActions?: readonly { readonly label: string; readonly icon: IconName }[];
}

export type Token =
  | { readonly kind: "text" | "match" | "mention" | "quickAction" | "upload" | "address"; readonly text: string }
  | { readonly kind: "skill"; readonly text: string; readonly name: string }
  | { readonly kind: "path"; readonly text: string; readonly path: string; readonly line?: string };

/** Searches the plain pieces, and creates a token for each match that `read` accepts. */
export function markTokens(
  tokens: readonly Token[],
  pattern: RegExp,
  read: (match: RegExpExecArray) => Token | undefined,
): Token[] {
  return tokens.flatMap((token) => {
    if (token.kind !== "text") return [token];
    const pieces: Token[] = [];
    let done = 0;
    for (const match of token.text.matchAll(pattern)) {
      const found = read(match);
      if (!found) continue;
      pieces.push({ kind: "text", text: token.text.slice(done, match.index) }, found);
      done = match.index + match[0].length;
    }
    pieces.push({ kind: "text", text: token.text.slice(done) });
    return pieces.filter(({ text }) => text !== "");
  });
}

const anyOf = (texts: Iterable<string>) =>
  [...texts]
    .sort((a, b) => b.length - a.length)
    .map(escapeRegExp)
    .join("|") || "(?!)";

/** Finds skills and quick actions in token mode, and otherwise mentions. */
export function tokenizeInlineText(text: string, vocabulary: Vocabulary, tokenMode = false): Token[] {
  const { mentions, skills, quickActions = [] } = vocabulary;
  let tokens: Token[] = [{ kind: "text", text }];
  if (!tokenMode) {
    if (!mentions || !text.includes("@")) return tokens;
    return markTokens(tokens, agentMentionPattern(mentions.keys()), ([written]) => ({
      kind: "mention",
      text: mentions.get(written.toLowerCase()) ?? written,
    }));
  }
  const skill = (name: string): Token => ({ kind: "skill", name, text: skills?.get(name.toLowerCase()) || name });
  tokens = markTokens(tokens, CHIPS, ([, kind, name = ""]) =>
    kind === "skill" ? skill(name) : { kind: "quickAction", text: name },
  );
  tokens = markTokens(tokens, /使用\s+([^\n，。！？,.!?]{1,60}?)\s+技能/g, ([, name = ""]) =>
    skills?.has(name.trim().toLowerCase()) ? skill(name.trim()) : undefined,
  );
  const bare = new RegExp(String.raw`(?<!\S)(?:${anyOf(quickActions.map(({ label }) => label))})(?!\S)`, "g");
  return markTokens(tokens, bare, ([label]) => ({ kind: "quickAction", text: label }));
}

export function highlightSearchMatches(tokens: readonly Token[], query = ""): readonly Token[] {
  if (!query.trim()) return tokens;
  return markTokens(tokens, new RegExp(escapeRegExp(query.trim()), "gi"), ([text]) => ({ kind: "match", text }));
}
