/** The format painter. It uses the methods for fonts and paragraphs, so that it can't change any words. */
import type { ParagraphPatch } from "../../../../pptx-runtime/contract/index.ts";
import type { RenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { compact, ended } from "../../../../shared/index.ts";
import {
  api,
  canEditSlide,
  type EditorCommand,
  type EditorState,
  editor,
  editSlide,
  findNode,
  groupIdOf,
  hasSelection,
  inOneStep,
  isShape,
  isTyping,
  placeOf,
  reportFailure,
  selectedNode,
  selectedNodes,
  setStatus,
  settle,
  shownSlide,
} from "../../editor/index.ts";
import { endTextEditing } from "../begin.ts";
import { fontUsage, layoutsOf } from "../model/font-usage.ts";
import { type FontChange, familiesByScript, type LookPatch } from "../model/formatting.ts";
import { refreshCommands, typing } from "../typing.ts";
import { changeElementFonts, changeElementParagraphs } from "./apply.ts";
import { textHolders } from "./selected-text.ts";
import { t } from "./texts.ts";

type CapturedFont = Omit<LookPatch, "fontFamily"> & ReturnType<typeof familiesByScript>;

interface CapturedFormat {
  readonly fillColor?: string;
  readonly stroke?: { readonly color: string; readonly widthPt: number };
  readonly run?: CapturedFont;
  readonly align?: ParagraphPatch["align"];
}

/** The copied format. It is a promise, since the edits that make it may still be on their way. */
type AwaitedFormat = Promise<CapturedFormat | undefined>;

let captured: AwaitedFormat | undefined;

interface Painter {
  readonly format: AwaitedFormat;
  /** Whether the painter stays active after it was used. */
  isLocked: boolean;
  readonly listening: AbortController;
}

/** The active painter, if any. */
let armed: Painter | undefined;
const NOT_COPIED = { baseline: undefined, fontFamily: undefined, latinFamily: undefined };
/** The tolerance for font sizes. They are measured on the drawn text, with a precision of half a point. */
const DRAWN_SIZE_ERROR_PT = 0.25;

function captureFormat(node: RenderNode | undefined, scale: number): CapturedFormat | undefined {
  if (!isShape(node) && node?.type !== "picture") return undefined;
  const stroke = node.stroke && { color: node.stroke.color, widthPt: node.stroke.widthPt };
  if (node.type === "picture") return compact({ stroke });
  const texts = fontUsage(node, scale);
  const [written] = texts;
  const run = written && { ...compact({ ...written.font, ...NOT_COPIED }), ...familiesByScript(texts) };
  const fillColor = node.fill.kind === "solid" ? node.fill.color : undefined;
  return compact({ fillColor, stroke, run, align: run && (layoutsOf(node)[0]?.lines[0]?.align ?? "left") });
}

/**
 * The format that the painter copies, with all that people have chosen before. While a text is open, this is only that
 * of the selected part.
 */
async function formatAtHand(state: EditorState): AwaitedFormat {
  if (!typing.getState().summary) await ended(settle());
  const { summary } = typing.getState();
  if (!summary || !isTyping(state)) {
    const [slide, node] = [shownSlide(state), selectedNode(state)];
    const latest = state.master ? slide : editor.getState().slides[placeOf(slide?.slideId)];
    return captureFormat(findNode(latest, node?.sourceId ?? "") ?? node, slide?.scale ?? 1);
  }
  const { families, fontSize, bold, italic, underline, strike, color } = summary;
  return { run: { ...compact({ fontSize, bold, italic, underline, strike, color }), ...families } };
}

/**
 * Changes a text's font to the painter's. Values that the text already has are omitted, so that it continues to inherit
 * them.
 */
function fontChange({ wideFamily, latinFamily, fontSize, ...font }: CapturedFont): FontChange {
  return (look, isWide) => {
    const isAsLarge = fontSize === undefined || Math.abs(fontSize - look.fontSize) <= DRAWN_SIZE_ERROR_PT;
    const families = isWide
      ? wideFamily && { fontFamily: wideFamily, latinFamily: latinFamily ?? look.latinFamily }
      : latinFamily && { fontFamily: latinFamily };
    return { ...font, ...compact({ ...families, fontSize: isAsLarge ? undefined : fontSize }) };
  };
}

async function paintSelection(copied: AwaitedFormat): Promise<void> {
  const { open } = typing.getState();
  const { fillColor, stroke, run, align } = (await copied) ?? {};
  // Without a selection, the word at the caret gets the format.
  if (open) return run && open.changeFont(fontChange(run));
  endTextEditing();
  await settle();
  const state = editor.getState();
  await inOneStep(async () => {
    for (const node of selectedNodes(state)) {
      const element = compact({ sourceId: node.sourceId, groupId: groupIdOf(shownSlide(state), node.sourceId) });
      if (fillColor && isShape(node) && !node.line)
        await editSlide((slideIndex) => api.editFill({ slideIndex, ...element, fill: fillColor }), state);
      if (stroke && (isShape(node) || node.type === "picture"))
        await editSlide((slideIndex) => api.editStroke({ slideIndex, ...element, stroke }), state);
    }
    if (run) await changeElementFonts(state, textHolders(state), fontChange(run));
    if (align) await changeElementParagraphs(state, textHolders(state), { align });
  });
}

function disarm(): void {
  armed?.listening.abort();
  armed = undefined;
  setStatus("");
  refreshCommands();
}

export function hasPainter(): boolean {
  return armed !== undefined;
}

/** Applies the painter's format to the selected words, or else to the selected elements. */
export async function paintFormat(): Promise<void> {
  if (!armed) return;
  const { format, isLocked } = armed;
  if (!isLocked) disarm();
  if (!hasSelection(editor.getState())) return;
  await paintSelection(format);
  if (!isLocked) setStatus(t.appStatusFormatApplied());
}

function arm(format: AwaitedFormat): void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  armed = { format, isLocked: false, listening };
  // In a text that is already open, the browser selects the words. In other texts, the stage does so and calls
  // `paintFormat`.
  const onPointerUp = ({ target }: PointerEvent) =>
    target instanceof HTMLElement && target.isContentEditable && setTimeout(() => paintFormat().catch(reportFailure));
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Escape") return;
    event.stopPropagation();
    disarm();
  };
  window.addEventListener("pointerup", onPointerUp, options);
  window.addEventListener("keydown", onKeyDown, options);
  setStatus(t.painterArmed());
}

/** Keeps the painter active, after a double-click on its button. */
function lock(painter: Painter): void {
  painter.isLocked = true;
  setStatus(t.painterLocked());
}

function hasSource(state: EditorState): boolean {
  const node = selectedNode(state);
  return canEditSlide(state) && (isShape(node) || node?.type === "picture" || state.editingCell !== null);
}

export const formatPainter: EditorCommand = {
  id: "text.painter",
  label: t.painter,
  icon: "formatPainter",
  description: t.painterHint,
  enabled: (state) => armed !== undefined || hasSource(state),
  whyUnavailable: t.selectSource,
  checked: () => armed !== undefined,
  run(state, clicks) {
    if (armed && !armed.isLocked && clicks === 2) return lock(armed);
    if (armed) return disarm();
    captured = formatAtHand(state);
    arm(captured);
  },
};

export const copyFormat: EditorCommand = {
  id: "text.copyFormat",
  label: t.copyFormat,
  keys: ["Mod+Shift+C"],
  inTextFields: "formatted",
  enabled: hasSource,
  run(state) {
    captured = formatAtHand(state);
    setStatus(t.formatCopied());
  },
};

export const pasteFormat: EditorCommand = {
  id: "text.pasteFormat",
  label: t.pasteFormat,
  keys: ["Mod+Shift+V"],
  inTextFields: "formatted",
  enabled: (state) => captured !== undefined && canEditSlide(state) && hasSelection(state),
  async run() {
    if (captured) await paintSelection(captured);
    setStatus(t.appStatusFormatPasted());
  },
};
