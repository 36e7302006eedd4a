/**
 * What an agent believes to stand on the pages. A person types beside it, and no write of the agent's replaces their
 * words before it has been told of them. Pages that nobody has touched are the same objects, so they cost nothing.
 */
import { type SlideModel, slideDurableId } from "../../file/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { SlidesWorkspaceError } from "../errors.ts";
import { textsOf } from "../reading/texts.ts";
import type { Access } from "../session/records.ts";
import { requireAccess, type Workspace } from "../session/workspace.ts";

/** By place. */
type Texts = ReadonlyMap<string, string>;
/** By slide id. */
export type KnownTexts = Map<string, Texts>;

const LISTED = 10;
const LONGEST = 200;
const NOTHING: Texts = new Map();
const textsBySlide = new WeakMap<SlideModel, Texts>();

function textsOn(slide: SlideModel | undefined): Texts {
  if (!slide) return NOTHING;
  const read = textsBySlide.get(slide);
  if (read) return read;
  const texts = new Map(
    slide.elements.flatMap(textsOf).map(({ place, body }) => {
      const paragraphs = (body?.paragraphs ?? []).map(({ runs }) => runs.map(({ text }) => text).join(""));
      return [JSON.stringify(place), paragraphs.join("\n")];
    }),
  );
  textsBySlide.set(slide, texts);
  return texts;
}

function pagesOf({ opened }: DocumentState): Map<string, SlideModel> {
  return new Map(opened.deck.slides.map((slide) => [slideDurableId(slide), slide]));
}

export function textsKnownAt(state: DocumentState): KnownTexts {
  return new Map([...pagesOf(state)].map(([id, slide]) => [id, textsOn(slide)]));
}

/** The agent has read a page, or all of them. */
export function noteTextsRead(workspace: Workspace, accessToken: string, slideIndex?: number): void {
  const { document, knownTexts } = requireAccess(workspace, accessToken);
  const { slides } = document.state.opened.deck;
  for (const slide of slideIndex === undefined ? slides : slides.slice(slideIndex, slideIndex + 1))
    knownTexts?.set(slideDurableId(slide), textsOn(slide));
}

/** Says what the person has written that the agent doesn't know of and that `next` no longer has. It is known then. */
function tellLost(known: KnownTexts, state: DocumentState, next?: Map<string, SlideModel>): string | undefined {
  const lost: string[] = [];
  for (const [index, slide] of state.opened.deck.slides.entries()) {
    const id = slideDurableId(slide);
    const [before, texts] = [known.get(id) ?? NOTHING, textsOn(slide)];
    if (before === texts || next?.get(id) === slide) continue;
    const after = next ? textsOn(next.get(id)) : NOTHING;
    const gone = [...texts].filter(([at, text]) => text !== (before.get(at) ?? "") && text !== after.get(at));
    if (gone.length === 0) continue;
    known.set(id, new Map([...before, ...gone]));
    lost.push(
      ...gone.map(([, text]) => `page ${index + 1}: ${text ? JSON.stringify(text.slice(0, LONGEST)) : "(emptied)"}`),
    );
  }
  if (lost.length === 0) return undefined;
  const more = lost.length > LISTED ? `; and ${lost.length - LISTED} more` : "";
  return `Nothing was changed: this would replace what the person has written since you last read it. It now says on ${lost.slice(0, LISTED).join("; on ")}${more}. Keep what is theirs, and send the rest again. Replace it only if they asked for that.`;
}

/** For a tool that writes all pages anew, in several steps. */
export function tellUnknownTexts(workspace: Workspace, accessToken: string): string | undefined {
  const { document, knownTexts } = requireAccess(workspace, accessToken);
  return knownTexts && tellLost(knownTexts, document.state);
}

export function assertKeepsTexts({ knownTexts }: Access, before: DocumentState, after: DocumentState): void {
  const lost = knownTexts && tellLost(knownTexts, before, pagesOf(after));
  if (lost) throw new SlidesWorkspaceError("CHANGED_BY_PERSON", lost);
}

/** The agent knows what it has written itself, and no more than before of what stands beside it. */
export function followOwnWrite({ knownTexts }: Access, before: DocumentState, after: DocumentState): void {
  if (!knownTexts) return;
  const earlier = pagesOf(before);
  for (const [id, slide] of pagesOf(after)) {
    const old = earlier.get(id);
    if (old === slide) continue;
    const [known, was, is] = [knownTexts.get(id) ?? NOTHING, textsOn(old), textsOn(slide)];
    const isUnknown = (at: string) => (was.get(at) ?? "") !== (known.get(at) ?? "");
    const kept = known === was ? [] : [...is.keys()].filter(isUnknown).map((at) => [at, known.get(at) ?? ""] as const);
    knownTexts.set(id, kept.length > 0 ? new Map([...is, ...kept]) : is);
  }
}

/** For steps that lead the document to another of its versions. */
export function asOwnStep<Receipt>(access: Access, step: () => Receipt): Receipt {
  const before = access.document.state;
  const receipt = step();
  followOwnWrite(access, before, access.document.state);
  return receipt;
}
