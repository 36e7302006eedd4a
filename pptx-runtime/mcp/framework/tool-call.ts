import { isRecord } from "../../../shared/index.ts";
import { fontsNamedIn, missingFontsNotice, newFonts, type Unit } from "../../agent-ops/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { SlideState, WorkspaceRenderSlide } from "../../workspace/index.ts";
import type { LiveMcpSessionAdapter } from "../adapter/live-session-adapter.ts";
import type { PageRead } from "../adapter/reads.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { MutateRequest, PagePrecondition, Written } from "../adapter/writes.ts";
import { inDeckUnits, withAssets } from "../ops/deck-units.ts";
import type { FoundDeck } from "./found-pages.ts";
import { failedMutation, metadata, okJson, ToolRefusal, type ToolResult } from "./results.ts";
import type { ToolSession } from "./tool-session.ts";

/** One call of a tool. It uses one capability throughout. Once it is bound to a page, it sees that page as it was then. */
export class ToolCall {
  readonly session: ToolSession;
  readonly adapter: LiveMcpSessionAdapter;
  #capability?: string;
  #page?: PageRead;
  #precondition?: PagePrecondition;
  readonly #missingFonts = new Set<string>();

  constructor(session: ToolSession) {
    this.session = session;
    this.adapter = session.adapter;
  }

  get capability(): string {
    this.#capability ??= this.session.capability();
    return this.#capability;
  }

  /** The revision of the page to which the call is bound. It is checked in place of the deck's. */
  get pagePrecondition(): PagePrecondition | undefined {
    return this.#precondition;
  }

  async bindToPage(slideId: string, expectedSlideRevision?: number): Promise<PageRead> {
    const page = await this.adapter.readPage(this.capability, slideId);
    this.#page = page;
    const revision = expectedSlideRevision ?? page.snapshot.slideRevisions[page.slideIndex] ?? 0;
    this.#precondition = { slideId, expectedSlideRevision: revision };
    return page;
  }

  /** Reads the deck. Reads are synchronous, so several of them without a wait in between see the same revision. */
  readSnapshot(): DeckSnapshot {
    return this.#page?.snapshot ?? this.adapter.read(this.capability);
  }

  readState(slideIndex: number): SlideState {
    return this.#page?.state ?? this.adapter.readSlideState(this.capability, slideIndex);
  }

  readAllStates({ slides }: DeckSnapshot): SlideState[] {
    return slides.map((_, slideIndex) => this.readState(slideIndex));
  }

  /** For each slide, how to change the texts of its master and layout. A call that is bound to a page can't do that. */
  readTemplateTexts() {
    return this.#page ? [] : this.adapter.readTemplateTexts(this.capability);
  }

  readTemplateOf(slideIndex: number) {
    return this.adapter.readPageTemplate(this.capability, this.readSnapshot().slides, slideIndex);
  }

  inDeckUnits(ops: readonly OpRecord[], unit: Unit | undefined, snapshot: DeckSnapshot, hints?: string[]): OpRecord[] {
    return inDeckUnits(ops, unit, snapshot, this.session.assets, hints);
  }

  /** Completes ops that are already in the engine's units. */
  withAssets(ops: readonly OpRecord[], snapshot: DeckSnapshot): OpRecord[] {
    return withAssets(ops, snapshot, this.session.assets);
  }

  mutate(request: MutateRequest): Promise<Written> {
    return this.#noted(request.commands, () =>
      this.adapter.mutate(this.capability, { ...request, page: this.#precondition }),
    );
  }

  mutateScript(request: Parameters<LiveMcpSessionAdapter["mutateScript"]>[1]): Promise<Written> {
    return this.#noted(request.script, () => this.adapter.mutateScript(this.capability, request));
  }

  async #noted(sent: unknown, write: () => Promise<Written>): Promise<Written> {
    const before = this.readSnapshot();
    const written = await write();
    const { applied, dryRun } = written.mutation.transaction;
    if (applied && !dryRun) {
      this.session.foundPages.noteWrite(before, written);
      const fonts = newFonts(fontsNamedIn(sent), before.slides);
      const missing = fonts.length > 0 ? this.adapter.missingFonts(this.capability, fonts) : [];
      for (const font of missing) this.#missingFonts.add(font);
    }
    return written;
  }

  /** The earlier state of the deck, with which the result of a change is compared. */
  asFound(before: DeckSnapshot): FoundDeck {
    return this.session.foundPages.asFound(before);
  }

  /** Like `mutate`, but a rejected transaction ends the call with an error. */
  async commit(request: MutateRequest, fallback?: string): Promise<Written> {
    const written = await this.mutate(request);
    if (!written.mutation.transaction.applied) throw failedMutation(written, fallback);
    return written;
  }

  /** The session-meta block. If the call is bound to a page, it includes the page's fields. */
  metadata(snapshot: DeckSnapshot): string {
    return metadata(snapshot, { slideId: this.#precondition?.slideId });
  }

  answer(fields: unknown, snapshot: DeckSnapshot): ToolResult {
    const missing = this.#missingFonts;
    // Tools that report fonts themselves know which missing fonts are still used.
    const needsFontNotice = isRecord(fields) && missing.size > 0 && !fields.fonts;
    const told = needsFontNotice ? { ...fields, fonts: missingFontsNotice([...missing]) } : fields;
    return okJson(told, this.metadata(snapshot));
  }
}

export interface Page {
  readonly slideIndex: number;
  readonly slide: WorkspaceRenderSlide;
}

export function requirePage(
  { slides }: DeckSnapshot,
  slideIndex: number | undefined,
  complaint = "is out of range.",
): Page {
  const range = slides.length > 0 ? `The deck has pages 0 to ${slides.length - 1}.` : "The deck has no pages.";
  if (slideIndex === undefined) throw new ToolRefusal(`Give slideIndex, which counts from 0, or slideId. ${range}`);
  const slide = slides[slideIndex];
  if (!slide) throw new ToolRefusal(`slideIndex ${slideIndex} ${complaint} ${range}`);
  return { slideIndex, slide };
}

export const OUTSIDE_THE_DECK = "is outside the deck; re-read the outline.";

/** The index of a slide. `argument` is the name of the agent's argument with the id. */
export function indexOfSlide({ slideIds }: DeckSnapshot, argument: string, slideId: string): number {
  const index = slideIds.indexOf(slideId);
  if (index >= 0) return index;
  const refusal = `${argument} "${slideId}" is not in the current deck; re-read the outline.`;
  throw new ToolRefusal(`${refusal} In the order of the pages, its slideIds are: ${slideIds.join(", ")}.`);
}
