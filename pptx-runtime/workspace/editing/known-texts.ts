/**
 * Remembers the texts that an agent knows to be on the pages. While a person types there too, the agent is told of
 * their words before any of its writes can replace them.
 */
import { slideDurableId } from "../../file/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { SlidesWorkspaceError } from "../errors.ts";
import type { Access } from "../session/records.ts";
import { requireAccess, type Workspace } from "../session/workspace.ts";
import { followOwnPages } from "./known-pages.ts";
import { type KnownTexts, NOTHING, textsKnownAt, textsOn } from "./page-texts.ts";

const LISTED = 40;
const MAX_LENGTH = 200;

/**
 * Notes that an agent has read one page, or all of them. Returns whether the person has written something there that is
 * new to it.
 */
export function noteTextsRead(workspace: Workspace, accessToken: string, slideIndex?: number): boolean {
  const { document, knownTexts } = requireAccess(workspace, accessToken);
  const { slides } = document.state.opened.deck;
  const read = slideIndex === undefined ? slides : slides.slice(slideIndex, slideIndex + 1);
  const news = read.filter((slide) => {
    const [id, texts] = [slideDurableId(slide), textsOn(document.state, slide)];
    const before = knownTexts?.get(id) ?? NOTHING;
    knownTexts?.set(id, texts);
    return before !== texts && [...texts].some(([at, text]) => text !== (before.get(at) ?? ""));
  });
  return knownTexts !== undefined && news.length > 0;
}

/**
 * Lists what the person has written that the agent doesn't know of and that `next` no longer has. From then on, the
 * agent knows of it.
 */
function describeLostTexts(known: KnownTexts, state: DocumentState, next?: DocumentState): string | undefined {
  const left = next && textsKnownAt(next);
  const lost = state.opened.deck.slides.flatMap((slide, index) => {
    const id = slideDurableId(slide);
    const [before, texts, after] = [known.get(id) ?? NOTHING, textsOn(state, slide), left?.get(id) ?? NOTHING];
    if (before === texts || after === texts) return [];
    const gone = [...texts].filter(([at, text]) => text !== (before.get(at) ?? "") && text !== after.get(at));
    return gone.map(([at, text]) => ({ id, page: index + 1, at, text }));
  });
  if (lost.length === 0) return undefined;
  const listed = lost.slice(0, LISTED);
  for (const { id, at, text } of listed) known.set(id, new Map([...(known.get(id) ?? []), [at, text]]));
  const says = listed.map(
    ({ page, text }) => `page ${page}: ${text ? JSON.stringify(text.slice(0, MAX_LENGTH)) : "(emptied)"}`,
  );
  const more = lost.length > LISTED ? `; and ${lost.length - LISTED} more` : "";
  return `It now says on ${says.join("; on ")}${more}.`;
}

/** Lists what the person has written since the agent last looked. */
export function describeUnknownTexts(workspace: Workspace, accessToken: string): string | undefined {
  const { document, knownTexts } = requireAccess(workspace, accessToken);
  return knownTexts && describeLostTexts(knownTexts, document.state);
}

export const keepTheirs = (lost: string) =>
  `Nothing was changed: this would replace what the person has written since you last read it. ${lost} Keep what is theirs, and send the rest again. Replace it only if they asked for that.`;

export function assertKeepsTexts({ knownTexts }: Access, before: DocumentState, after: DocumentState): void {
  const lost = knownTexts && describeLostTexts(knownTexts, before, after);
  if (lost) throw new SlidesWorkspaceError("CHANGED_BY_PERSON", keepTheirs(lost));
}

/** Updates what an agent knows after its own write: its new words, but nothing more of the others on the page. */
export function followOwnWrite(access: Access, before: DocumentState, after: DocumentState): void {
  const {
    knownTexts,
    document: { agentsPages },
  } = access;
  if (!knownTexts) return;
  followOwnPages(access, before, after);
  const earlier = textsKnownAt(before);
  for (const [id, is] of textsKnownAt(after)) {
    const was = earlier.get(id) ?? NOTHING;
    if (was === is) continue;
    if (was === NOTHING || agentsPages.has(id)) agentsPages.set(id, is);
    const known = knownTexts.get(id) ?? NOTHING;
    const isUnknown = (at: string) => (was.get(at) ?? "") !== (known.get(at) ?? "");
    const kept = known === was ? [] : [...is.keys()].filter(isUnknown).map((at) => [at, known.get(at) ?? ""] as const);
    knownTexts.set(id, kept.length > 0 ? new Map([...is, ...kept]) : is);
  }
}

/**
 * Runs a step of the agent that leads the document to another version, such as an undo, and updates what the agent
 * knows.
 */
export function asOwnStep<Receipt>(access: Access, step: () => Receipt): Receipt {
  const before = access.document.state;
  const receipt = step();
  followOwnWrite(access, before, access.document.state);
  return receipt;
}
