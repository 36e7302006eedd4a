/** The methods for editing masters and layouts. Only one view at a time can do that. */
import type { OpName, OpRecord } from "../../ops/index.ts";
import { boundView, type Call, type Routes } from "../call.ts";
import { applied, metricsOf } from "../document.ts";
import { canonicalFill, canonicalStroke, frameInEmu } from "../view-units.ts";

function partOp(call: Call, op: OpName, sourceId: string, fields?: object): OpRecord {
  const part = call.workspace.activeMasterPart(call.accessToken, boundView(call).viewToken);
  return { op, target: { part, el: sourceId }, ...fields };
}

async function changePart(call: Call, op: OpRecord) {
  const { viewToken } = boundView(call);
  const isApplied = await applied(call, [op], { masterViewToken: viewToken });
  return isApplied ? call.workspace.renderActiveMaster(call.accessToken, viewToken) : null;
}

export const MASTER_ROUTES = {
  masterEnter: (call, fitWidthPx) =>
    call.workspace.enterMaster(call.accessToken, boundView(call).viewToken, fitWidthPx, metricsOf(call).revision),
  masterOpen: (call, partPath) => call.workspace.openMaster(call.accessToken, boundView(call).viewToken, partPath),
  masterClose: (call) => call.workspace.closeMaster(call.accessToken, boundView(call).viewToken),

  masterEditText: (call, { sourceId, paragraphs }) =>
    changePart(call, partOp(call, "setText", sourceId, { paragraphs })),
  masterEditTransform(call, edit) {
    const box = frameInEmu(edit, metricsOf(call).sizeEmu);
    const op = partOp(call, "setTransform", edit.sourceId, { box, rotDeg: edit.rotationDeg });
    if (!edit.preview) return changePart(call, op);
    return call.workspace.previewActiveMaster(call.accessToken, boundView(call).viewToken, op);
  },
  masterEditFill: (call, { sourceId, fill }) =>
    changePart(call, partOp(call, "setFill", sourceId, { fill: canonicalFill(fill) })),
  masterEditStroke: (call, { sourceId, stroke }) =>
    changePart(call, partOp(call, "setStroke", sourceId, { stroke: stroke && canonicalStroke(stroke) })),
  masterDeleteElement: (call, { sourceId }) => changePart(call, partOp(call, "deleteElement", sourceId)),
} satisfies Partial<Routes>;
