/** Creates the editable text, with its keys, clipboard and caret. */
import { chainCommands, deleteSelection, joinBackward, joinForward } from "prosemirror-commands";
import { history, redo, undo } from "prosemirror-history";
import { keydownHandler } from "prosemirror-keymap";
import type { Node } from "prosemirror-model";
import { type Command, EditorState, Selection, TextSelection } from "prosemirror-state";
import { Decoration, DecorationSet, EditorView } from "prosemirror-view";
import { clamp } from "../../../../shared/index.ts";
import { isComposing } from "../../../ui-kit/index.ts";
import type { Point } from "../../editor/index.ts";
import { type Caret, isRange } from "../begin.ts";
import type { EarlyInput } from "../early-typing.tsx";
import { t } from "../texts.ts";
import type { Arrow } from "./cell-walk.ts";
import { breakLine, dropBullet, keepStyled, splitParagraph, tab, textSlice } from "./commands.ts";
import { clipboardSerializer, copiedSlice, keepCopied, pasteSlice } from "./copied-text.ts";
import { paragraphDecorations, type Setting } from "./paragraph-look.ts";
import { pastedRuns } from "./pasted-looks.ts";
import { tabStops } from "./tab-stops.ts";
import { wordAt } from "./words.ts";

interface ViewHost {
  setting(): Setting;
  /** Called after each change of the text or the selection. */
  changed(previous: EditorState): void;
  /** Closes the text, and selects its element. */
  leave(): void;
  openNextText(): void;
  /** Opens another cell. Undefined outside a table. */
  readonly moveToCell: ((step: 1 | -1) => void) | undefined;
  readonly followArrow: ((arrow: Arrow) => void) | undefined;
  /** Pastes a block of cells into the table. Returns false for any other text. Undefined outside a table. */
  readonly pasteCells: ((text: string) => boolean) | undefined;
  /** Puts pasted content that isn't text, such as a picture, onto the slide. Returns whether there was any. */
  readonly pasteAside: (data: DataTransfer) => boolean;
  /** Whether the document is undoing or redoing steps, after which the text may be closed. */
  isStepping(): boolean;
  /** Undoes or redoes a step of the document, if the editor's own history has none left. */
  stepDocument(direction: "undo" | "redo"): void;
}

function wholeText(doc: Node): Selection {
  return TextSelection.between(doc.resolve(0), doc.resolve(doc.content.size));
}

function keysOf({ leave, openNextText, moveToCell, followArrow }: ViewHost): Record<string, Command> {
  const act = (action: () => void) => () => {
    action();
    return true;
  };
  const tabKey = (step: 1 | -1) => (moveToCell ? act(() => moveToCell(step)) : tab(step));
  /**
   * Opens another cell if an arrow key is pressed at the edge of the text. If text is selected, the left and right
   * arrows only clear the selection.
   */
  const arrowKey = (arrow: Arrow): Command => {
    return ({ selection: { $head, empty }, doc }, _, view) => {
      const isVertical = arrow === "up" || arrow === "down";
      const isOutermost = $head.index(0) === (arrow === "up" || arrow === "left" ? 0 : doc.childCount - 1);
      const leaves = isOutermost && (isVertical || empty) && view?.endOfTextblock(arrow);
      return followArrow !== undefined && leaves === true && act(() => followArrow(arrow))();
    };
  };
  return {
    ArrowUp: arrowKey("up"),
    ArrowDown: arrowKey("down"),
    ArrowLeft: arrowKey("left"),
    ArrowRight: arrowKey("right"),
    Enter: splitParagraph,
    "Shift-Enter": breakLine,
    Backspace: chainCommands(deleteSelection, dropBullet, joinBackward),
    Delete: chainCommands(deleteSelection, joinForward),
    Tab: tabKey(1),
    "Shift-Tab": tabKey(-1),
    "Ctrl-Tab": (state, dispatch) => act(() => dispatch?.(state.tr.insertText("\t")))(),
    Escape: act(leave),
    F2: act(leave),
    "Mod-Enter": moveToCell ? splitParagraph : act(openNextText),
    "Mod-a": (state, dispatch) => act(() => dispatch?.(state.tr.setSelection(wholeText(state.doc))))(),
  };
}

/** The editor's history. It keeps all steps, since `TextSession` identifies each by the number of steps before it. */
const typingHistory = () => history({ depth: Number.MAX_SAFE_INTEGER });

export function initialState(doc: Node): EditorState {
  return EditorState.create({ doc, selection: Selection.atEnd(doc), plugins: [typingHistory(), keepStyled] });
}

/**
 * Makes the view accept a caret at the start of the text. Soon after getting the focus, the view assumes that the
 * browser has misplaced such a caret, and moves it back. After a key, it is there on purpose.
 */
function acceptCaretAtStart(view: EditorView): void {
  Object.assign(Reflect.get(view, "input"), { lastFocus: 0 });
}

/**
 * Notifies the view of a moved caret at once. The browser does so slightly later, which on a busy page may be after the
 * next key.
 */
function catchUpWithCaret(view: EditorView, event: KeyboardEvent): boolean {
  if (event.isTrusted && !isComposing(event)) view.dom.ownerDocument.dispatchEvent(new Event("selectionchange"));
  return false;
}

/** Tells whether a key belongs to the page's commands. The view would intercept Mod+B and Mod+I without any effect. */
function isForThePage({ ctrlKey, metaKey, keyCode }: KeyboardEvent): boolean {
  return (ctrlKey || metaKey) && (keyCode === 66 || keyCode === 73);
}

/** The effects of the keys that the editor leaves to the browser, as arguments of `Selection.modify`. */
const CARET_STEPS: Readonly<Record<string, readonly [direction: string, granularity: string]>> = {
  ArrowLeft: ["left", "character"],
  ArrowRight: ["right", "character"],
  ArrowUp: ["backward", "line"],
  ArrowDown: ["forward", "line"],
  Home: ["backward", "lineboundary"],
  End: ["forward", "lineboundary"],
  Backspace: ["backward", "character"],
  Delete: ["forward", "character"],
};

/** Applies input that was made before the view existed. */
export function takeInput(view: EditorView, input: EarlyInput): void {
  if (typeof input === "function") input();
  else if (typeof input === "string") view.dispatch(view.state.tr.insertText(input));
  else if (input instanceof KeyboardEvent) takeKey(view, input);
  else view.dom.dispatchEvent(input);
}

function takeKey(view: EditorView, press: KeyboardEvent): void {
  const { key, shiftKey } = press;
  const step = CARET_STEPS[key];
  if (view.someProp("handleKeyDown", (handle) => handle(view, press))) return;
  // The page's commands need the event itself.
  if (press.ctrlKey || press.metaKey) view.dom.dispatchEvent(new KeyboardEvent(press.type, press));
  if (!step) return;
  acceptCaretAtStart(view);
  const deletes = key === "Backspace" || key === "Delete";
  getSelection()?.modify(deletes || shiftKey ? "extend" : "move", ...step);
  view.dom.ownerDocument.dispatchEvent(new Event("selectionchange"));
  if (deletes) deleteSelection(view.state, view.dispatch);
}

export function createView(place: HTMLElement, doc: Node, host: ViewHost): EditorView {
  const step = (direction: "undo" | "redo") => {
    const takeOwn = direction === "undo" ? undo : redo;
    if (host.isStepping() || !takeOwn(view.state, view.dispatch)) host.stepDocument(direction);
    return true;
  };
  const onKey = keydownHandler({
    ...keysOf(host),
    "Mod-z": () => step("undo"),
    "Mod-y": () => step("redo"),
    "Shift-Mod-z": () => step("redo"),
  });
  const view: EditorView = new EditorView(place, {
    state: initialState(doc),
    plugins: [tabStops(host.setting)],
    attributes: { role: "textbox", "aria-multiline": "true", "aria-label": t.slideText(), spellcheck: "false" },
    dispatchTransaction(tr) {
      const previous = view.state;
      view.updateState(previous.apply(tr));
      host.changed(previous);
    },
    decorations({ doc, selection: { from, to } }) {
      // The browser only shows a selection while the text has the focus. While a field of the ribbon has it, the
      // selection is drawn as a decoration.
      const isLent = from < to && !place.contains(document.activeElement);
      const selected = isLent ? [Decoration.inline(from, to, { "data-selected": "" })] : [];
      return DecorationSet.create(doc, [...paragraphDecorations(doc, host.setting()), ...selected]);
    },
    handleKeyDown: onKey,
    // The view must not scroll the stage.
    handleScrollToSelection: () => true,
    handleDrop: () => true,
    clipboardSerializer,
    clipboardTextSerializer: keepCopied,
    handleDOMEvents: {
      keydown(_, event) {
        catchUpWithCaret(view, event);
        acceptCaretAtStart(view);
        return isForThePage(event);
      },
      keyup: catchUpWithCaret,
      // This updates the decorations, which depend on the focus.
      focus: () => view.setProps({}),
      blur: () => view.setProps({}),
      paste(_, event) {
        event.preventDefault();
        const data = event.clipboardData;
        if (data && host.pasteAside(data)) return true;
        const text = data?.getData("text/plain").replaceAll("\r\n", "\n");
        if (!text || host.pasteCells?.(text)) return true;
        const html = data?.getData("text/html") ?? "";
        const slice = copiedSlice(text, html) ?? textSlice(view.state, pastedRuns(text, html));
        view.dispatch(pasteSlice(view.state, slice));
        return true;
      },
      beforeinput(_, event) {
        if (!event.inputType.startsWith("history")) return false;
        event.preventDefault();
        return step(event.inputType === "historyUndo" ? "undo" : "redo");
      },
    },
  });
  return view;
}

function selectWord(doc: Node, position: number): Selection {
  const $at = doc.resolve(position);
  const last = $at.parent.content.size - 1;
  const { from, to } = wordAt($at.parent, Math.min($at.parentOffset, last)) ?? { from: 0, to: 0 };
  return TextSelection.create(doc, $at.start() + from, $at.start() + to);
}

function selectionFor(view: EditorView, caret: Caret, onScreen: (point: Point) => Point): Selection {
  const { doc } = view.state;
  const between = (from: number, to: number) =>
    TextSelection.between(doc.resolve(clamp(from, 0, doc.content.size)), doc.resolve(clamp(to, 0, doc.content.size)));
  if (caret === "start") return Selection.atStart(doc);
  if (caret === "end") return Selection.atEnd(doc);
  if (caret === "all" || "typed" in caret) return wholeText(doc);
  if (isRange(caret)) {
    const start = doc.resolve(0).posAtIndex(caret.paragraph) + 1;
    return between(start + caret.from, start + caret.to);
  }
  // The press may be in the frame's insets, where the view finds no position. The nearest point within the text is used
  // instead.
  const area = view.dom.getBoundingClientRect();
  const positionAt = (point: Point) => {
    const { x, y } = onScreen(point);
    const inside = { left: clamp(x, area.left + 1, area.right - 1), top: clamp(y, area.top + 1, area.bottom - 1) };
    return view.posAtCoords(inside)?.pos ?? doc.content.size;
  };
  const position = positionAt(caret);
  const near = between(caret.from ? positionAt(caret.from) : position, position);
  if (caret.whole === "word") return selectWord(doc, near.from);
  return caret.whole ? between(near.$from.start(), near.$from.end()) : near;
}

/**
 * Focuses the text with the caret in its final position. Otherwise, the browser would first put it at the start. The
 * view corrects that a moment later, and would also undo the effect of a key that was pressed in between.
 */
export function focusText(view: EditorView): void {
  const { anchor, head } = view.state.selection;
  const [from, to] = [view.domAtPos(anchor), view.domAtPos(head)];
  getSelection()?.setBaseAndExtent(from.node, from.offset, to.node, to.offset);
  view.focus();
}

export function placeCaret(
  view: EditorView,
  caret: Caret,
  onScreen: (point: Point) => Point,
  takesFocus: boolean,
): void {
  view.dispatch(view.state.tr.setSelection(selectionFor(view, caret, onScreen)));
  if (isRange(caret)) return;
  if (takesFocus) focusText(view);
  if (typeof caret === "object" && "typed" in caret) view.dispatch(view.state.tr.insertText(caret.typed));
}
