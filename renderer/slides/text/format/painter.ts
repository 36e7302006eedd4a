/** The format painter. Text gets its format through the font and paragraph methods, so its words are never touched. */

import type { ParagraphPatch } from "../../../../pptx-runtime/contract/index.ts";
import type { RenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../../shared/index.ts";
import {
  api,
  canEditSlide,
  type EditorCommand,
  type EditorState,
  editor,
  editSlide,
  groupIdOf,
  hasSelection,
  inOneStep,
  isShape,
  reportFailure,
  selectedNode,
  selectedNodes,
  setStatus,
  settle,
  shownSlide,
} from "../../editor/index.ts";
import { endTextEditing } from "../begin.ts";
import { fontUsage, layoutsOf } from "../model/font-usage.ts";
import type { LookPatch } from "../model/formatting.ts";
import { refreshCommands, typing } from "../typing.ts";
import { changeElementFonts, changeElementParagraphs } from "./apply.ts";
import { t } from "./messages.ts";
import { textHolders } from "./selected-text.ts";

interface CapturedFormat {
  readonly fillColor?: string;
  readonly stroke?: { readonly color: string; readonly widthPt: number };
  readonly run?: LookPatch;
  readonly align?: ParagraphPatch["align"];
}

let captured: CapturedFormat | undefined;
/** Set while the painter waits for its target. */
let armed: AbortController | undefined;

function captureFormat(node: RenderNode | undefined, scale: number): CapturedFormat | undefined {
  if (!isShape(node) && node?.type !== "picture") return undefined;
  const stroke = node.stroke && { color: node.stroke.color, widthPt: node.stroke.widthPt };
  if (node.type === "picture") return compact({ stroke });
  const [font] = fontUsage(node, scale);
  const run = font && compact({ ...font, baseline: undefined });
  const fillColor = node.fill.kind === "solid" ? node.fill.color : undefined;
  return compact({ fillColor, stroke, run, align: run && (layoutsOf(node)[0]?.lines[0]?.align ?? "left") });
}

/** While typing, the format of the selected text alone. */
function formatAtHand(state: EditorState): CapturedFormat | undefined {
  const { summary } = typing.getState();
  if (!summary) return captureFormat(selectedNode(state), shownSlide(state)?.scale ?? 1);
  const { fontFamily, fontSize, bold, italic, underline, strike, color } = summary;
  return { run: compact({ fontFamily, fontSize, bold, italic, underline, strike, color }) };
}

async function paintSelection({ fillColor, stroke, run, align }: CapturedFormat): Promise<void> {
  const { open } = typing.getState();
  if (open?.hasSelectedText()) return run && open.changeFont(run);
  endTextEditing();
  await settle();
  const state = editor.getState();
  await inOneStep(async () => {
    for (const node of selectedNodes(state)) {
      const element = compact({ sourceId: node.sourceId, groupId: groupIdOf(shownSlide(state), node.sourceId) });
      if (fillColor && isShape(node) && !node.line)
        await editSlide((slideIndex) => api.editFill({ slideIndex, ...element, fill: fillColor }));
      if (stroke && (isShape(node) || node.type === "picture"))
        await editSlide((slideIndex) => api.editStroke({ slideIndex, ...element, stroke }));
    }
    if (run) await changeElementFonts(state, textHolders(state), run);
    if (align) await changeElementParagraphs(state, textHolders(state), { align });
  });
}

function disarm(): void {
  armed?.abort();
  armed = undefined;
  refreshCommands();
}

function arm(format: CapturedFormat): void {
  armed = new AbortController();
  const options = { capture: true, signal: armed.signal };
  const paint = () => {
    disarm();
    if (!hasSelection(editor.getState())) setStatus("");
    else paintSelection(format).then(() => setStatus(t.appStatusFormatApplied()), reportFailure);
  };
  // After the stage has had its say on what the click selects. Clicks elsewhere, as on another slide, leave it armed.
  const onPointerUp = ({ target }: PointerEvent) =>
    target instanceof Element && target.closest("[data-stage-area]") && setTimeout(paint);
  const onKeyDown = ({ key }: KeyboardEvent) => {
    if (key !== "Escape") return;
    disarm();
    setStatus("");
  };
  window.addEventListener("pointerup", onPointerUp, options);
  window.addEventListener("keydown", onKeyDown, options);
  setStatus(t.painterArmed());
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
  run(state) {
    if (armed) return disarm();
    captured = formatAtHand(state);
    if (captured) arm(captured);
  },
};

export const copyFormat: EditorCommand = {
  id: "text.copyFormat",
  label: t.copyFormat,
  keys: ["Mod+Shift+C"],
  inTextFields: true,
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
  inTextFields: true,
  enabled: (state) => captured !== undefined && canEditSlide(state) && hasSelection(state),
  async run() {
    if (captured) await paintSelection(captured);
    setStatus(t.appStatusFormatPasted());
  },
};
