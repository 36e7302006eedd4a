/** One stay in a text: it sends what was typed, and follows what the document makes of it. */
import { redo, redoDepth, undo, undoDepth } from "prosemirror-history";
import type { Node } from "prosemirror-model";
import { type EditorState, TextSelection } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import type { EditableText, TextAddress } from "../../../../pptx-runtime/contract/index.ts";
import { errorCode } from "../../../../shared/index.ts";
import {
  api,
  editor,
  FIT_WIDTH,
  type Frame,
  findNode,
  frameOnSlide,
  reportFailure,
  sayWhyNot,
  trackEdit,
} from "../../editor/index.ts";
import { readText, sendText, writeText } from "../document-text.ts";
import { editRecords } from "../model/edit-records.ts";
import { isSame, NO_ORIGIN, type Paragraph, WIDE_RE, withOrigins } from "../model/paragraphs.ts";
import { t } from "../texts.ts";
import { mapStyles } from "./commands.ts";
import { attrsOf, fromDoc, toDoc } from "./schema.ts";
import { initialState } from "./view.ts";

const textsOf = (paragraphs: readonly Pick<Paragraph, "runs">[] | EditableText["paragraphs"]) =>
  paragraphs.map(({ runs }) => runs.map(({ text }) => text));

/** The text and its look, wherever in the document they came from. */
const contentOf = (paragraphs: readonly Paragraph[]) =>
  paragraphs.map(({ format, runs }) => ({
    format,
    runs: runs.map(({ text, field, look }) => ({ text, field, look })),
  }));

/** With everything that a redo would bring back. */
function withAllRedone(state: EditorState): EditorState {
  let latest = state;
  while (redo(latest, (step) => (latest = latest.apply(step))));
  return latest;
}

/** The text as it was after each number of steps, from the `first` on. */
function stepsSince(first: number, state: EditorState): { readonly doc: Node; readonly depth: number }[] {
  const texts = [{ doc: state.doc, depth: undoDepth(state) }];
  let earlier = state;
  while (undoDepth(earlier) > first && undo(earlier, (step) => (earlier = earlier.apply(step)))) {
    texts.unshift({ doc: earlier.doc, depth: undoDepth(earlier) });
  }
  return texts;
}

/** What refuses an edit that only came at the wrong moment. */
const OVERTAKEN: ReadonlySet<string> = new Set(["DOCUMENT_BUSY", "REVISION_CONFLICT", "STALE_REVISION"]);
const RETRY_MS = 250;

/** A step of the typing, which is one of the document's too. */
interface SentStep {
  readonly id: number;
  /** How many steps the typing had with it. */
  readonly depth: number;
  /** The text before it. */
  readonly before: readonly Paragraph[];
  /** Undoing it in the typing leads elsewhere: it holds only a part of that step, or others have written before it. */
  readonly isPartial: boolean;
}

let lastStepId = 0;

export class TextSession {
  /** One after the other, with nothing of others in between. */
  #steps: readonly SentStep[] = [];
  /** How many steps the typing had when the document's text was last its own. Others' text comes after any. */
  #sentDepth = 0;
  /** How far back the typing has gone since it was last sent: what comes after that may be new. */
  #lowestDepth = 0;
  /** What was typed and undone, once the document's history has it too. */
  #keptUndone: Node | undefined;
  readonly #documentKey = editor.getState().documentKey;
  readonly #slideId: string | undefined;
  readonly #frame: Frame | undefined;
  /** The document's text, run for run. */
  #held: readonly Paragraph[];
  /** The editor's document as it was when the two last agreed. */
  #sent: Node;
  #sending: Promise<void> | undefined;
  /** The document has changed, and the editor has not taken that in yet. */
  #isBehind = false;

  constructor(
    private readonly view: EditorView,
    private readonly address: TextAddress,
    held: readonly Paragraph[],
  ) {
    this.#held = held;
    this.#sent = view.state.doc;
    const slide = editor.getState().slides[address.slideIndex ?? -1];
    this.#slideId = slide?.slideId;
    this.#frame = frameOnSlide(slide, address.sourceId);
  }

  /** Slides may have been added or moved meanwhile. Absent once the text's place is gone. */
  #presentAddress(): TextAddress | undefined {
    const { documentKey, slides, master } = editor.getState();
    if (documentKey !== this.#documentKey) return undefined;
    if (this.address.slideIndex === undefined) return master ? this.address : undefined;
    const slideIndex = slides.findIndex(({ slideId }) => slideId === this.#slideId);
    return findNode(slides[slideIndex], this.address.sourceId) && { ...this.address, slideIndex };
  }

  /** After each change, before the next. */
  noteDepth(): void {
    this.#lowestDepth = Math.min(this.#lowestDepth, undoDepth(this.view.state));
  }

  /** Whoever leaves takes the history of the typing away, so the document's gets what a redo would still bring back. */
  commit(isLast = false): Promise<void> {
    const { state } = this.view;
    const lowestDepth = this.#lowestDepth;
    this.#lowestDepth = undoDepth(state);
    const send = async () => {
      try {
        for (const { doc, depth } of stepsSince(lowestDepth, state)) await this.#send(doc, depth);
      } catch (error) {
        this.#lowestDepth = Math.min(this.#lowestDepth, lowestDepth);
        throw error;
      }
      if (isLast && redoDepth(state) > 0) await this.#keepUndone(state);
    };
    const sending = trackEdit(this.#sending ? this.#sending.then(send, send) : send()).finally(() => {
      if (this.#sending === sending) this.#sending = undefined;
    });
    this.#sending = sending;
    return sending;
  }

  async #send(doc: Node, depth: number): Promise<void> {
    const edited = fromDoc(doc);
    while (!isSame(edited, fromDoc(this.#sent))) {
      const address = this.#presentAddress();
      if (!address) {
        this.#sent = doc;
        return this.#keepElsewhere(edited);
      }
      const last = this.#steps.at(-1);
      if (!last && isSame(contentOf(edited), contentOf(this.#held))) {
        this.#sent = doc;
        return;
      }
      const undone = this.#undoneStep(edited, depth);
      const step = undone ?? (last?.depth === depth ? last : this.#newStep(depth));
      try {
        const typing = { step: step.id, isUndone: undone !== undefined };
        if (await writeText(address, editRecords(edited, this.#held), typing)) {
          this.#steps = undone ? this.#steps.filter(({ id }) => id < undone.id) : this.#stepsWith(step);
          [this.#held, this.#sent, this.#keptUndone] = [edited, doc, undefined];
          this.#sentDepth = undone === last && last?.depth === depth ? depth - 1 : depth;
        } else if (await this.#isPlaceStillThere()) throw new Error(t.notWritten());
      } catch (error) {
        if (!OVERTAKEN.has(errorCode(error) ?? "")) throw error;
        await this.#letOthersFinish();
      }
    }
  }

  /** The first of those that have to go for the document to have this text. */
  #undoneStep(edited: readonly Paragraph[], depth: number): SentStep | undefined {
    const isUndone = (step: SentStep) =>
      step.depth > depth || (step.depth === depth && isSame(contentOf(edited), contentOf(step.before)));
    const undone = this.#steps.find(isUndone);
    return undone?.isPartial ? undefined : undone;
  }

  #newStep(depth: number): SentStep {
    return { id: ++lastStepId, depth, before: this.#held, isPartial: depth <= this.#sentDepth };
  }

  #stepsWith(step: SentStep): readonly SentStep[] {
    if (step === this.#steps.at(-1)) return this.#steps;
    return step.isPartial ? [step] : [...this.#steps, step];
  }

  /** As steps of their own that have been undone. Where somebody else is at work, that can't be had. */
  async #keepUndone(left: EditorState): Promise<void> {
    const latest = withAllRedone(left);
    if (this.#keptUndone?.eq(latest.doc)) return;
    for (const { doc, depth } of stepsSince(undoDepth(left) + 1, latest)) {
      const address = this.#presentAddress();
      const text = fromDoc(doc);
      if (address?.slideIndex === undefined) return;
      const step = this.#newStep(depth);
      try {
        if (!(await trackEdit(sendText(address, editRecords(text, this.#held), { step: step.id })))) break;
      } catch (error) {
        if (OVERTAKEN.has(errorCode(error) ?? "")) break;
        throw error;
      }
      this.#steps = this.#stepsWith(step);
      [this.#held, this.#sent, this.#sentDepth] = [text, doc, depth];
    }
    const isKept = this.#sent === latest.doc;
    await this.#send(left.doc, undoDepth(left));
    if (isKept) this.#keptUndone = latest.doc;
  }

  /** The page hears of others' edits a moment after the document does. */
  async #isPlaceStillThere(): Promise<boolean> {
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    return this.#presentAddress() !== undefined;
  }

  /** Somebody has deleted the element under the text that was being typed. */
  async #keepElsewhere(edited: readonly Paragraph[]): Promise<void> {
    const { documentKey, slides, master } = editor.getState();
    const slideIndex = slides.findIndex(({ slideId }) => slideId === this.#slideId);
    const paragraphs = edited.map(({ runs }) => ({ runs: runs.map(({ text }) => ({ text })) }));
    const isBlank = paragraphs.every(({ runs }) => runs.every(({ text }) => !text.trim()));
    if (documentKey !== this.#documentKey || master || slideIndex < 0 || !this.#frame || isBlank) return;
    const { x, y, w, h } = this.#frame;
    const frame = { xPx: Math.round(x), yPx: Math.round(y), wPx: Math.round(w), hPx: Math.round(h), ...FIT_WIDTH };
    await trackEdit(api.addElement({ slideIndex, kind: "textbox", ...frame, paragraphs }));
    sayWhyNot(t.keptElsewhere());
  }

  /** Others are changing this very slide. The editor may be gone by the time they let the text in. */
  async #letOthersFinish(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    const address = this.#presentAddress();
    const text = address && (await readText(undefined, address));
    const fresh = text && withOrigins(text.paragraphs);
    if (fresh && !isSame(textsOf(fresh), textsOf(this.#held))) this.#goOnFrom(fresh);
  }

  #goOnFrom(fresh: readonly Paragraph[]): void {
    this.#held = fresh;
    this.#steps = [];
    this.#sentDepth = Number.POSITIVE_INFINITY;
  }

  /** For changes whose look only the document knows: a new level or script, a link, a cleared format, a frame that has to fit. */
  commitSoon(): void {
    if (!this.#sending && !this.view.composing) this.commit().catch(reportFailure);
  }

  get awaitsLook(): boolean {
    const inherited = (paragraphs: readonly Paragraph[]) => [
      ...new Set(
        paragraphs.flatMap(({ origin, format, runs }) => [
          // A level that another paragraph has is new to this one for as long as it stands at its old margin.
          `${origin}/${format.level ?? 0}/${format.marL}`,
          ...runs.flatMap((run) =>
            run.origin === NO_ORIGIN || run.look.link ? JSON.stringify([run.origin, run.look.link]) : [],
          ),
          // The first Chinese character brings the font that the document has for Chinese.
          ...runs.flatMap(({ origin, text }) => (WIDE_RE.test(text) ? `wide/${origin}` : [])),
        ]),
      ),
    ];
    const known = new Set(inherited(this.#held));
    return inherited(fromDoc(this.view.state.doc)).some((key) => !known.has(key));
  }

  /** After the element was drawn anew, by this editor's doing or anybody's. */
  async follow(): Promise<void> {
    this.#isBehind = true;
    await this.#sending?.catch(() => {});
    const [address, held] = [this.#presentAddress(), this.#held];
    const text = address && (await readText(undefined, address));
    if (!text || this.view.isDestroyed || this.#sending || held !== this.#held || this.view.composing) return;
    this.#isBehind = false;
    const fresh = withOrigins(text.paragraphs);
    if (isSame(textsOf(fresh), textsOf(held))) this.#adoptLooks(fresh);
    else this.#adoptText(fresh);
    if (this.awaitsLook) this.commitSoon();
  }

  async catchUp(): Promise<void> {
    if (!this.view.isDestroyed && (this.#isBehind || this.awaitsLook)) await this.follow();
  }

  /** Somebody else has changed the text. What is being typed wins over that. */
  #adoptText(fresh: readonly Paragraph[]): void {
    const { doc, selection } = this.view.state;
    this.#goOnFrom(fresh);
    if (!doc.eq(this.#sent)) return;
    this.#sent = toDoc(fresh);
    this.view.updateState(initialState(this.#sent));
    [this.#sentDepth, this.#lowestDepth] = [0, 0];
    const $caret = this.#sent.resolve(Math.min(selection.from, this.#sent.content.size));
    this.view.dispatch(this.view.state.tr.setSelection(TextSelection.near($caret)));
  }

  /** Typing may have gone on meanwhile, so styles are replaced where they stand. */
  #adoptLooks(fresh: readonly Paragraph[]): void {
    const held = this.#held;
    const adopted = fresh.map(({ format, runs }, index) => ({
      origin: held[index]?.origin ?? NO_ORIGIN,
      format,
      runs: runs.map((run, place) => ({ ...run, origin: held[index]?.runs[place]?.origin || run.origin })),
    }));
    const { tr, doc, storedMarks, selection } = this.view.state;
    const isClean = doc.eq(this.#sent);
    doc.forEach((node, at, index) => {
      const { origin, format } = attrsOf(node);
      const isSource = (paragraph?: Paragraph) => paragraph?.origin === origin && isSame(paragraph.format, format);
      const source = isSource(held[index]) ? index : held.findLastIndex(isSource);
      const [before, after] = [held[source], adopted[source]];
      if (!before || !after) return;
      if (!isSame(after.format, format)) tr.setNodeAttribute(at, "format", after.format);
      mapStyles(tr, at + 1, at + node.nodeSize - 1, (style) => {
        const run =
          after.runs[before.runs.findIndex((run) => run.origin === style.origin && isSame(run.look, style.look))];
        return run ? { origin: run.origin, look: run.look } : style;
      });
    });
    this.#held = adopted;
    this.#sent = isClean ? tr.doc : toDoc(adopted);
    if (!tr.docChanged) return;
    if (selection.$from.parent.content.size > 0) tr.setStoredMarks(storedMarks);
    this.view.dispatch(tr.setMeta("addToHistory", false));
  }
}
