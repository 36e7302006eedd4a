/** Tools that change existing elements. */
import { z } from "zod";
import { fontsNamedIn } from "../../../../pptx-runtime/agent-ops/index.ts";
import { parseSlidesWireRequest } from "../../../../pptx-runtime/contract/index.ts";
import { runPanelScript } from "../../../../pptx-runtime/layout-script/index.ts";
import { api, editSlide, FIT_WIDTH, groupIdOf } from "../../editor/index.ts";
import { allowedIds } from "../scope.ts";
import { auditChange } from "./audit.ts";
import { t } from "./labels.ts";
import { drawOps } from "./ops.ts";
import { rewriting } from "./read-texts.ts";
import { defineTool, edit, noteChanged, readSlide, requireInScope, slideIndex } from "./tool.ts";

const script = defineTool({
  name: "execute_slide_script",
  label: t.script,
  description: `Changes a slide's elements by a short script, applied whole or not at all, and audits the layout.
It is simple JavaScript, without new, try, switch or object destructuring; for…of takes one name.
Data: els [{id, type, text, x, y, w, h, rotation, fontSizePx, fill, groupId}], which leaves out what can't be changed, and canvas {w, h}.
Functions: setBox(id, {x?, y?, w?, h?, rotation?}), moveBy(id, dx, dy), resizeBy(id, dw, dh), setText(id, "line\\nline"), setStyle(id, {fontSize? (px), color?, bold?, italic?, underline?, fontFamily?, align?}), setFill(id, "#RRGGBB" | "none"), setStroke(id, {color, widthPt} | null).`,
  input: z.object({ slideIndex, code: z.string() }),
  async run({ slideIndex, code }, call) {
    const slide = await readSlide(slideIndex);
    const { scope } = call.turn;
    let notices: readonly string[] = [];
    const result = await runPanelScript({
      code,
      slide,
      slideIndex,
      ...FIT_WIDTH,
      allowedIds: scope && allowedIds(scope, slide),
      async apply(script) {
        const [request] = parseSlidesWireRequest("applyEditScript", [script]) ?? [];
        if (!request) return { error: "The script gave a text or a style with fields that don't exist." };
        notices = await api.getFontNotices(fontsNamedIn(request.edits));
        const rewritten = request.edits.flatMap(({ kind, id }) => (kind === "text" ? { slide: slideIndex, id } : []));
        return rewriting(rewritten, () =>
          edit(call, () =>
            editSlide(() => api.applyEditScript({ ...request, keepsOthers: scope !== undefined }), slideIndex),
          ),
        );
      },
      audit: (before, after) => auditChange(call, before, after),
    });
    if (!result.ok) throw new Error(result.error);
    noteChanged(call, slide, result.changedIds);
    return [result.summary, ...notices].join("\n");
  },
});

const replaceText = defineTool({
  name: "replace_text",
  label: t.replaceText,
  description: "Replaces the whole text of a selected element, and keeps its formatting. A line is a paragraph.",
  input: z.object({ targetId: z.string(), text: z.string() }),
  isOffered: ({ turn }) => turn.textTargetIds.length > 0,
  async run({ targetId: sourceId, text }, call) {
    const { slideIndex, textTargetIds } = call.turn;
    if (!textTargetIds.includes(sourceId)) throw new Error(`targetId must be one of ${textTargetIds.join(", ")}.`);
    const paragraphs = text.split("\n").map((line) => ({ runs: [{ text: line }] }));
    const target = { slide: slideIndex, el: sourceId };
    const group = groupIdOf(await readSlide(slideIndex), sourceId);
    const setText = { op: "setText", target, ...(group && { group }), paragraphs };
    return rewriting([{ slide: slideIndex, id: sourceId }], () => drawOps([setText], call));
  },
});

const ungroup = defineTool({
  name: "ungroup_element",
  label: t.ungroup,
  description: "Dissolves a top-level group. Read the slide again afterwards, since ids change.",
  input: z.object({ slideIndex, elementId: z.string() }),
  async run({ slideIndex, elementId: sourceId }, call) {
    const slide = await readSlide(slideIndex);
    requireInScope(call, slide, [sourceId]);
    await edit(call, () => editSlide(() => api.ungroupElement({ slideIndex, sourceId }), slideIndex));
    noteChanged(call, slide, [sourceId]);
    return `Ungrouped ${sourceId}.`;
  },
});

export const EDITING_TOOLS = [script, replaceText, ungroup];
