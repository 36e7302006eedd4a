/** A session of editing one text. It sends what is typed to the document, and takes in the document's own changes. */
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

/** The text and its formats, without the places in the document that they came from. */
const contentOf = (paragraphs: readonly Paragraph[]) =>
  paragraphs.map(({ format, runs }) => ({
    format,
    runs: runs.map(({ text, field, look }) => ({ text, field, look })),
  }));

/** The editor's state once all undone steps have been redone. */
function withAllRedone(state: EditorState): EditorState {
  let latest = state;
  while (redo(latest, (step) => (latest = latest.apply(step))));
  return latest;
}

/** The text after each of the editor's steps, from step `first` on. */
function stepsSince(first: number, state: EditorState): { readonly doc: Node; readonly depth: number }[] {
  const texts = [{ doc: state.doc, depth: undoDepth(state) }];
  let earlier = state;
  while (undoDepth(earlier) > first && undo(earlier, (step) => (earlier = earlier.apply(step)))) {
    texts.unshift({ doc: earlier.doc, depth: undoDepth(earlier) });
  }
  return texts;
}

/** The errors of edits that are refused only because somebody else is editing. These are tried again. */
const OVERTAKEN: ReadonlySet<string> = new Set(["DOCUMENT_BUSY", "REVISION_CONFLICT", "STALE_REVISION"]);
const RETRY_MS = 250;

/** A step of the editor's history that the document's history has too. */
interface SentStep {
  readonly id: number;
  /** How many steps the editor's history had, this one included. */
  readonly depth: number;
  /** The document's text before the step. */
  readonly before: readonly Paragraph[];
  /**
   * Whether undoing the step in the editor leads to another text than `before`: the document got only a part of the
   * editor's step here, or others have written in between.
   */
  readonly isPartial: boolean;
}

let lastStepId = 0;

export class TextSession {
  /** The steps that were sent one after the other, without an edit by others in between. */
  #steps: readonly SentStep[] = [];
  /**
   * How many steps the editor's history had when the document last took its text. It is infinite after an edit by
   * others, so that all steps until then count as partial.
   */
  #sentDepth = 0;
  /**
   * The fewest steps that the editor's history has had since the text was last sent. Later steps may be new to the
   * document.
   */
  #lowestDepth = 0;
  /** The text with all undone steps redone, once the document's history has those steps too. */
  #keptUndone: Node | undefined;
  readonly #documentKey = editor.getState().documentKey;
  readonly #slideId: string | undefined;
  readonly #frame: Frame | undefined;
  /** The text as the document has it, run for run. */
  #held: readonly Paragraph[];
  /** The editor's own document at the time when it last agreed with `#held`. */
  #sent: Node;
  #sending: Promise<void> | undefined;
  /** Whether the document has changed and the editor hasn't taken that in yet. */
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

  /** The address of the text by now, since slides may have been added or moved. Undefined once the text is gone. */
  #presentAddress(): TextAddress | undefined {
    const { documentKey, slides, master } = editor.getState();
    if (documentKey !== this.#documentKey) return undefined;
    if (this.address.slideIndex === undefined) return master ? this.address : undefined;
    const slideIndex = slides.findIndex(({ slideId }) => slideId === this.#slideId);
    return findNode(slides[slideIndex], this.address.sourceId) && { ...this.address, slideIndex };
  }

  /** Notes how far the editor has been undone. It must be called after each change, before the next. */
  noteDepth(): void {
    this.#lowestDepth = Math.min(this.#lowestDepth, undoDepth(this.view.state));
  }

  /**
   * Sends what has been typed. The last call also hands over the undone steps: the editor's history ends with it, and
   * the document can then redo them.
   */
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

  /** The earliest of the sent steps that the document must undo to get to this text. */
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

  /**
   * Puts the undone steps into the document's history, by sending them and undoing them there. While somebody else is
   * editing, that isn't possible, and they are dropped.
   */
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

  /** Waits before it looks, since the page hears of others' edits a moment after the document. */
  async #isPlaceStillThere(): Promise<boolean> {
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    return this.#presentAddress() !== undefined;
  }

  /** Puts the text into a new text box, after somebody has deleted the element that held it. */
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

  /** Waits while others edit the same slide, and then takes in their text. The editor may have been closed by then. */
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

  /**
   * Sends the text ahead of the next pause. Only the document knows the look of some changes: a new level or script, a
   * link, a cleared format, a frame that has to fit.
   */
  commitSoon(): void {
    if (!this.#sending && !this.view.composing) this.commit().catch(reportFailure);
  }

  get awaitsLook(): boolean {
    const inherited = (paragraphs: readonly Paragraph[]) => [
      ...new Set(
        paragraphs.flatMap(({ origin, format, runs }) => [
          // The margin belongs to the key: after a split, another paragraph of the same origin may have this level
          // already.
          `${origin}/${format.level ?? 0}/${format.marL}`,
          ...runs.flatMap((run) =>
            run.origin === NO_ORIGIN || run.look.link ? JSON.stringify([run.origin, run.look.link]) : [],
          ),
          // With its first Chinese character, a run takes the document's font for Chinese.
          ...runs.flatMap(({ origin, text }) => (WIDE_RE.test(text) ? `wide/${origin}` : [])),
        ]),
      ),
    ];
    const known = new Set(inherited(this.#held));
    return inherited(fromDoc(this.view.state.doc)).some((key) => !known.has(key));
  }

  /** Takes in the document's text after its element has been drawn anew, whoever has changed it. */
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

  /** Takes in a text that somebody else has changed, unless there is typed text that hasn't been sent. That wins. */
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

  /**
   * Takes in the document's formats. Typing may have gone on meanwhile, so each format is replaced wherever it stands
   * now.
   */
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
