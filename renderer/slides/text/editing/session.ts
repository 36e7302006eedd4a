/**
 * A session in which one text is edited. It sends the typed text to the document, and applies the document's changes to
 * the editor.
 */
import { redo, redoDepth, undo, undoDepth } from "prosemirror-history";
import type { Node } from "prosemirror-model";
import { type EditorState, TextSelection, type Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import type { EditableText, TextAddress } from "../../../../pptx-runtime/contract/index.ts";
import { commonTexts, errorCode, isSameJson, pause } from "../../../../shared/index.ts";
import {
  api,
  editor,
  FIT_WIDTH,
  type Frame,
  findNode,
  frameOnSlide,
  placeOf,
  reportFailure,
  showReason,
  trackEdit,
} from "../../editor/index.ts";
import { readText, sendText, writeText } from "../document-text.ts";
import { editRecords } from "../model/edit-records.ts";
import { changesBeside, replacedLines } from "../model/merging.ts";
import { NO_ORIGIN, type Paragraph, WIDE_RE, withOrigins } from "../model/paragraphs.ts";
import { t } from "../texts.ts";
import { mapStyles } from "./commands.ts";
import { attrsOf, fromDoc, toDoc } from "./schema.ts";
import { initialState } from "./view.ts";

const textsOf = (paragraphs: readonly Pick<Paragraph, "runs">[] | EditableText["paragraphs"]) =>
  paragraphs.map(({ runs }) => runs.map(({ text }) => text));

/** The text and its formats, without the references to the document's runs. */
const contentOf = (paragraphs: readonly Paragraph[]) =>
  paragraphs.map(({ format, runs }) => ({
    format,
    runs: runs.map(({ text, field, look }) => ({ text, field, look })),
  }));

/** The words of each line, as keys for comparing. */
const wordsOf = (paragraphs: readonly Paragraph[]) => textsOf(paragraphs).map((texts) => JSON.stringify(texts));

/** The editor's state after redoing all undone steps. */
function withAllRedone(state: EditorState): EditorState {
  let latest = state;
  while (redo(latest, (step) => (latest = latest.apply(step))));
  return latest;
}

/** The text after each step of the editor's history, beginning with step `first`. */
function stepsSince(first: number, state: EditorState): { readonly doc: Node; readonly depth: number }[] {
  const texts = [{ doc: state.doc, depth: undoDepth(state) }];
  let earlier = state;
  while (undoDepth(earlier) > first && undo(earlier, (step) => (earlier = earlier.apply(step)))) {
    texts.unshift({ doc: earlier.doc, depth: undoDepth(earlier) });
  }
  return texts;
}

/** The codes of errors that occur because somebody else is editing. The edit is then tried again. */
const OVERTAKEN: ReadonlySet<string> = new Set(["DOCUMENT_BUSY", "REVISION_CONFLICT", "STALE_REVISION"]);
const RETRY_MS = 250;

/** A step of the editor's history that is also in the document's history. */
interface SentStep {
  readonly id: number;
  /** The number of steps in the editor's history up to this one. */
  readonly depth: number;
  /** The document's text before the step. */
  readonly before: readonly Paragraph[];
  /**
   * Whether undoing the step in the editor leads to another text than `before`. This is the case if the document only
   * got a part of the editor's step here, or if others have changed the text in between.
   */
  readonly isPartial: boolean;
}

/** Brings the changes of others into a state of the editor. */
type Merge = (state: EditorState) => Transaction;

let lastStepId = 0;

export class TextSession {
  /** The steps that were sent since the last edit by others. */
  #steps: readonly SentStep[] = [];
  /**
   * The number of steps in the editor's history when the document last received the text. It is infinite after an edit
   * by others, so that all steps until then count as partial.
   */
  #sentDepth = 0;
  /**
   * The smallest number of steps in the editor's history since the text was last sent. The document may not have the
   * steps after these.
   */
  #lowestDepth = 0;
  /** The text with all undone steps redone, if the document's history contains those steps. */
  #keptUndone: Node | undefined;
  readonly #documentKey = editor.getState().documentKey;
  readonly #slideId: string | undefined;
  readonly #frame: Frame | undefined;
  /** The document's text with its division into runs. */
  #held: readonly Paragraph[];
  /** The editor's document when it last matched `#held`. */
  #sent: Node;
  #sending: Promise<void> | undefined;
  /** The words of the lines that weren't typed here. Others may change these while one types on. */
  readonly #given: Set<string>;
  /** Whether the document has changed and the editor hasn't been updated yet. */
  #isBehind = false;

  constructor(
    private readonly view: EditorView,
    private readonly address: TextAddress,
    held: readonly Paragraph[],
  ) {
    this.#held = held;
    this.#given = new Set(wordsOf(held));
    this.#sent = view.state.doc;
    const slide = editor.getState().slides[address.slideIndex ?? -1];
    this.#slideId = slide?.slideId;
    this.#frame = frameOnSlide(slide, address.sourceId);
  }

  /** The text's current address, since slides may have been added or moved. Undefined if the text no longer exists. */
  #presentAddress(): TextAddress | undefined {
    const { documentKey, slides, master } = editor.getState();
    if (documentKey !== this.#documentKey) return undefined;
    if (this.address.slideIndex === undefined) return master ? this.address : undefined;
    const slideIndex = slides.findIndex(({ slideId }) => slideId === this.#slideId);
    return findNode(slides[slideIndex], this.address.sourceId) && { ...this.address, slideIndex };
  }

  /** Records how far the editor's steps have been undone. It must be called after every single change. */
  noteDepth(): void {
    this.#lowestDepth = Math.min(this.#lowestDepth, undoDepth(this.view.state));
  }

  /**
   * Sends the typed text. The last call also hands over the undone steps, so that the document can redo them after the
   * editor's history is gone.
   */
  commit(isLast = false): Promise<void> {
    const { state } = this.view;
    const lowestDepth = this.#lowestDepth;
    this.#lowestDepth = undoDepth(state);
    const send = async () => {
      try {
        await this.#sendSteps(lowestDepth, state);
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

  async #sendSteps(first: number, state: EditorState): Promise<void> {
    for (const { doc, depth } of stepsSince(first, state)) {
      const merge = await this.#send(doc, depth);
      if (merge) return this.#sendSteps(first, state.apply(merge(state)));
    }
  }

  /** Sends a text. If others have changed theirs meanwhile, this returns how to bring that in before the next attempt. */
  async #send(doc: Node, depth: number): Promise<Merge | undefined> {
    const edited = fromDoc(doc);
    while (!isSameJson(edited, fromDoc(this.#sent))) {
      const merge = this.#isBehind ? await this.#changesOfOthers() : undefined;
      if (merge) return merge;
      const address = this.#presentAddress();
      if (!address) {
        this.#sent = doc;
        await this.#keepElsewhere(edited);
        return undefined;
      }
      const last = this.#steps.at(-1);
      if (!last && isSameJson(contentOf(edited), contentOf(this.#held))) {
        this.#sent = doc;
        return undefined;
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
        // Others are editing the same slide. The editor may be closed when they have finished.
        await pause(RETRY_MS);
        const merge = await this.#changesOfOthers();
        if (merge) return merge;
      }
    }
    return undefined;
  }

  /** Finds the earliest of the sent steps that the document must undo to restore this text. */
  #undoneStep(edited: readonly Paragraph[], depth: number): SentStep | undefined {
    const isUndone = (step: SentStep) =>
      step.depth > depth || (step.depth === depth && isSameJson(contentOf(edited), contentOf(step.before)));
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
   * Adds the undone steps to the document's history, by sending them and undoing them there. This isn't possible while
   * somebody else is editing; the steps are lost then.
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
    await this.#sendSteps(undoDepth(left), left);
    if (isKept) this.#keptUndone = latest.doc;
  }

  /** Waits before it checks, since the page is notified of others' edits slightly later than the document. */
  async #isPlaceStillThere(): Promise<boolean> {
    await pause(RETRY_MS);
    return this.#presentAddress() !== undefined;
  }

  /** Puts the text into a new text box after somebody has deleted its element. */
  async #keepElsewhere(edited: readonly Paragraph[]): Promise<void> {
    const { documentKey, master } = editor.getState();
    const paragraphs = edited.map(({ runs }) => ({ runs: runs.map(({ text }) => ({ text })) }));
    const isBlank = paragraphs.every(({ runs }) => runs.every(({ text }) => !text.trim()));
    if (documentKey !== this.#documentKey || master || placeOf(this.#slideId) < 0 || !this.#frame || isBlank) return;
    const { x, y, w, h } = this.#frame;
    const frame = { xPx: Math.round(x), yPx: Math.round(y), wPx: Math.round(w), hPx: Math.round(h), ...FIT_WIDTH };
    const slideIndex = placeOf(this.#slideId);
    await trackEdit(api.addElement({ slideIndex, kind: "textbox", ...frame, paragraphs }));
    showReason(t.keptElsewhere());
  }

  /** Reads the document's text. If others have changed it, this returns how to bring that into the typed text. */
  async #changesOfOthers(): Promise<Merge | undefined> {
    const address = this.#presentAddress();
    const text = address && (await readText(undefined, address));
    const fresh = text && withOrigins(text.paragraphs);
    return fresh && !isSameJson(textsOf(fresh), textsOf(this.#held)) ? this.#takeIn(fresh) : undefined;
  }

  /**
   * Continues from a text that others have changed, and brings their changes into the editor. A line that was typed or
   * changed here stays as it is.
   */
  #takeIn(fresh: readonly Paragraph[]): Merge {
    const held = this.#held;
    const [before, after] = [wordsOf(held), wordsOf(fresh)];
    const typed = [...before.entries()].flatMap(([from, words]) =>
      this.#given.has(words) ? [] : [{ from, to: from + 1, newFrom: from, newTo: from + 1 }],
    );
    const changes = replacedLines(before, after);
    const merge: Merge = ({ doc, tr }) => {
      const contents = [held, fromDoc(doc)].map((text) => contentOf(text).map((line) => JSON.stringify(line)));
      const own = [...replacedLines(contents[0] ?? [], contents[1] ?? []), ...typed];
      for (const { from, to, newFrom, newTo } of changesBeside(own, changes)) {
        // The editor's text has at least one line.
        if (newFrom === newTo && to - from === tr.doc.childCount) continue;
        const startOf = (line: number) =>
          tr.doc.children.slice(0, line).reduce((sum, { nodeSize }) => sum + nodeSize, 0);
        tr.replaceWith(startOf(from), startOf(to), toDoc(fresh.slice(newFrom, newTo)).children);
      }
      return tr.setMeta("addToHistory", false);
    };
    // Unchanged lines keep their origins, by which the typed text finds its place.
    const kept = commonTexts(before, after);
    this.#goOnFrom(fresh.map((line, at) => held[kept[at] ?? -1] ?? line));
    this.#sent = toDoc(this.#held);
    for (const { newFrom, newTo } of changes) for (const words of after.slice(newFrom, newTo)) this.#given.add(words);
    if (!this.view.isDestroyed) {
      this.view.dispatch(merge(this.view.state));
      // A composition would be interrupted. The looks follow at its end.
      if (!this.view.composing) this.#adoptLooks(fresh);
    }
    return merge;
  }

  #goOnFrom(fresh: readonly Paragraph[]): void {
    this.#held = fresh;
    this.#steps = [];
    this.#sentDepth = Number.POSITIVE_INFINITY;
  }

  /**
   * Sends the text without waiting for a pause in typing. The look of some changes is only known to the document: a new
   * level or script, a link, a cleared format, a frame that adapts to its text.
   */
  commitSoon(): void {
    if (!this.#sending && !this.view.composing) this.commit().catch(reportFailure);
  }

  get awaitsLook(): boolean {
    const inherited = (paragraphs: readonly Paragraph[]) => [
      ...new Set(
        paragraphs.flatMap(({ origin, format, runs }) => [
          // The margin is part of the key, because another paragraph of the same origin may already have this level
          // after a split.
          `${origin}/${format.level ?? 0}/${format.marL}`,
          ...runs.flatMap((run) =>
            run.origin === NO_ORIGIN || run.look.link ? JSON.stringify([run.origin, run.look.link]) : [],
          ),
          // With its first Chinese character, a run gets the document's font for Chinese.
          ...runs.flatMap(({ origin, text }) => (WIDE_RE.test(text) ? `wide/${origin}` : [])),
        ]),
      ),
    ];
    const known = new Set(inherited(this.#held));
    return inherited(fromDoc(this.view.state.doc)).some((key) => !known.has(key));
  }

  /** Applies the document's text after its element was redrawn, whoever has changed it. */
  async follow(): Promise<void> {
    this.#isBehind = true;
    await this.#sending?.catch(() => {});
    const [address, held] = [this.#presentAddress(), this.#held];
    const text = address && (await readText(undefined, address));
    if (!text || this.view.isDestroyed || this.#sending || held !== this.#held || this.view.composing) return;
    this.#isBehind = false;
    const fresh = withOrigins(text.paragraphs);
    if (isSameJson(textsOf(fresh), textsOf(held))) this.#adoptLooks(fresh);
    else this.#adoptText(fresh);
    if (this.awaitsLook) this.commitSoon();
  }

  async catchUp(): Promise<void> {
    if (!this.view.isDestroyed && (this.#isBehind || this.awaitsLook)) await this.follow();
  }

  /** Adopts a text that somebody else has changed. Typed text that hasn't been sent stays. */
  #adoptText(fresh: readonly Paragraph[]): void {
    const { doc, selection } = this.view.state;
    if (!doc.eq(this.#sent)) {
      this.#takeIn(fresh);
      return;
    }
    this.#goOnFrom(fresh);
    for (const words of wordsOf(fresh)) this.#given.add(words);
    this.#sent = toDoc(fresh);
    this.view.updateState(initialState(this.#sent));
    [this.#sentDepth, this.#lowestDepth] = [0, 0];
    const $caret = this.#sent.resolve(Math.min(selection.from, this.#sent.content.size));
    this.view.dispatch(this.view.state.tr.setSelection(TextSelection.near($caret)));
  }

  /**
   * Applies the document's formats. The text may have been edited meanwhile, so each format is replaced in its present
   * position.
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
      const isSource = (paragraph?: Paragraph) => paragraph?.origin === origin && isSameJson(paragraph.format, format);
      const source = isSource(held[index]) ? index : held.findLastIndex(isSource);
      const [before, after] = [held[source], adopted[source]];
      if (!before || !after) return;
      if (!isSameJson(after.format, format)) tr.setNodeAttribute(at, "format", after.format);
      mapStyles(tr, at + 1, at + node.nodeSize - 1, (style) => {
        const run =
          after.runs[before.runs.findIndex((run) => run.origin === style.origin && isSameJson(run.look, style.look))];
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
