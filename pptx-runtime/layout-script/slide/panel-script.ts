/** Runs a script of the editor's AI panel. The result is a summary for the model. */
import { EMU_PER_PX } from "../../../shared/index.ts";
import { collectLetteredInfos, editable, type NodeInfo, pxToPt } from "../../analysis/index.ts";
import type { EditScript } from "../../ops/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { auditPanelChange, underRunTimeIds } from "./panel-audit.ts";
import { runLayoutScript } from "./runner.ts";

interface PanelScriptRequest<Slide extends RenderSlide> {
  readonly code: string;
  readonly slide: RenderSlide;
  readonly slideIndex: number;
  readonly fitWidthPx: number;
  /** The elements that the script can change, according to the person's choice. All elements if it is undefined. */
  readonly allowedIds?: ReadonlySet<string>;
  /** Applies an edit script by the method of the slides API. */
  readonly apply: (
    script: EditScript,
  ) => Promise<{ readonly slide: Slide } | { readonly error: string } | null | undefined>;
  /** Checks the layout of the changed slide. The page can compare its painted picture for that. */
  readonly audit?: (before: RenderSlide, after: Slide) => string | Promise<string>;
}

type PanelScriptResult<Slide extends RenderSlide> =
  | { readonly ok: true; readonly slide: Slide; readonly changedIds: string[]; readonly summary: string }
  | { readonly ok: false; readonly error: string };

/** The elements of a slide, with the run-time ids that the page uses for the selection. */
export function panelNodeInfos(slide: RenderSlide): readonly NodeInfo[] {
  return collectLetteredInfos(underRunTimeIds(slide));
}

export async function runPanelScript<Slide extends RenderSlide>(
  request: PanelScriptRequest<Slide>,
): Promise<PanelScriptResult<Slide>> {
  const { code, slide, slideIndex, fitWidthPx, allowedIds, audit = auditPanelChange } = request;
  const failure = (error: string) => ({ ok: false, error }) as const;
  const canvas = { w: slide.widthPx, h: slide.heightPx };
  const elements = panelNodeInfos(slide);
  const {
    ops: boxes,
    edits,
    error,
  } = runLayoutScript(
    code,
    elements,
    canvas,
    (px) => pxToPt(px, EMU_PER_PX / slide.scale),
    // Only these are listed, since a loop over all elements would fail at the first logo of the layout.
    elements.filter(editable),
  );
  if (error) return failure(`Script execution error: ${error}`);

  const changedIds = [...new Set([...boxes, ...edits].map(({ id }) => id))];
  if (changedIds.length === 0) return failure("The script did not request any presentation edits.");
  if (allowedIds && changedIds.some((id) => !allowedIds.has(id))) {
    return failure("The script tried to change an element outside the requested AI scope.");
  }

  const answer = await request.apply({ slideIndex, fitWidthPx, boxes, edits });
  if (!answer || "error" in answer)
    return failure(answer?.error || "The presentation rejected the requested edit script.");
  const changes = [...counted(boxes.length, "layout change"), ...counted(edits.length, "content/style change")];
  const summary = `Applied ${changes.join(", ")}.\n${await audit(slide, answer.slide)}`;
  return { ok: true, slide: answer.slide, changedIds, summary };
}

function counted(count: number, noun: string): string[] {
  return count === 0 ? [] : [`${count} ${noun}${count === 1 ? "" : "s"}`];
}
