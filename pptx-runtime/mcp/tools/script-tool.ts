import { z } from "zod";
import { collectLetteredInfos, pxToPt } from "../../analysis/index.ts";
import { scriptWithRoundMarks } from "../../authoring/index.ts";
import { runLayoutScript } from "../../layout-script/index.ts";
import { auditChangedPage } from "../framework/audits.ts";
import { recordsOf } from "../framework/compact-records.ts";
import { fail, failedMutation, ifAny, ok } from "../framework/results.ts";
import { defineTool, revisionSchema } from "../framework/tool.ts";
import { requirePage } from "../framework/tool-call.ts";
import { canvasOf } from "../ops/deck-units.ts";

const DESCRIPTION = `Edit the existing elements of one page with a short synchronous script, best for computed layout such as aligning, distributing or restyling many elements. All edits commit as one transaction, and the result carries a layout audit of what changed.

Globals: els, the page's elements as {id, type, text, x, y, w, h, rotation, fontSizePx (of the largest letters), fill, textColor, inGroup, groupId, locked}, and canvas {w, h}. Lengths are px, angles degrees.
Functions:
setBox(id, {x?, y?, w?, h?, rotation?}), moveBy(id, dx, dy), resizeBy(id, dw, dh)
setText(id, text or paragraphs): replaces the whole text; use the replace_text tool to keep mixed formatting
setStyle(id, {fontSize? (px), fontFamily?, eaFont?, color?, bold?, italic?, underline?, align?})
setFill(id, "#RRGGBB" or "none"), setStroke(id, {color?, widthPt?} or null)
log(...values), and plain Math, Number, String, Boolean, Object, Array and JSON

It is a restricted JavaScript with at most 25,000 steps: no async, files, network or slide object, and no creating elements (use apply_ops or compose_slide). Locked elements, and those that are inGroup without a groupId (nested groups, parts of SmartArt), are refused.
Example: moveBy(els.find(e => e.text.includes("Total")).id, 0, 12)`;

export const executeSlideScriptTool = defineTool({
  name: "execute_slide_script",
  kind: "write",
  description: DESCRIPTION,
  args: {
    slideIndex: z.int().describe("0-based page index: P1 is 0."),
    code: z.string().min(1).describe("The script's statements."),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ slideIndex, code, expectedRevision }, call) {
    const before = call.readSnapshot();
    const { slide } = requirePage(before, slideIndex);
    const { w, h, factor } = canvasOf(before);
    const elements = collectLetteredInfos(slide);
    const {
      ops: boxes,
      edits,
      logs,
      returned,
      error,
    } = runLayoutScript(code.trim(), elements, { w, h }, (px) => pxToPt(px, factor));
    const logText = logs.length > 0 ? `\nlog output:\n${logs.join("\n")}` : "";
    if (error !== undefined) return fail(`Script execution error: ${error}${logText}`);
    if (boxes.length + edits.length === 0) {
      return ok(`Script finished but called no edit primitives.${logText}${call.metadata(before)}`);
    }

    const written = await call.mutateScript({
      script: scriptWithRoundMarks({ slideIndex, fitWidthPx: w, boxes, edits }, slide),
      expectedRevision: expectedRevision ?? before.revision,
    });
    if (!written.mutation.transaction.applied) throw failedMutation(written, "script transaction failed");
    const fields = {
      applied: true,
      pageNumber: slideIndex + 1,
      slideIndex,
      records: recordsOf(written),
      scriptReturn: returned,
      logs: ifAny(logs),
      saved: null,
      ...auditChangedPage(written.snapshot, slideIndex, call.asFound(before)),
    };
    return call.answer(fields, written.snapshot);
  },
});
