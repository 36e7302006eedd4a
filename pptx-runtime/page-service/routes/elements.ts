/** The methods for the text, format and position of elements. */
import { compact } from "../../../shared/index.ts";
import { scriptWithRoundMarks } from "../../authoring/index.ts";
import type { RenderSlide, SlidesArg } from "../../contract/index.ts";
import { underRunTimeIds } from "../../layout-script/index.ts";
import type { OpName } from "../../ops/index.ts";
import type { Call, Routes } from "../call.ts";
import { addToSlide, changeSlide, indexOf, metricsOf, slideAt } from "../document.ts";
import {
  addElementOp,
  deleteElementOp,
  type ElementAddress,
  editTransformOp,
  elementOp,
  shapeAdjustOp,
  slideOp,
} from "../edit-ops.ts";
import { invalidArgument } from "../errors.ts";
import { failureOf } from "../transactions.ts";
import { asTypedOp } from "../typing.ts";
import { canonicalFill, canonicalStroke, pxToEmu } from "../view-units.ts";

export function changeElement(call: Call, op: OpName, element: ElementAddress, fields?: object) {
  return changeSlide(call, element.slideIndex, [elementOp(op, element, fields)]);
}

/** Handles a method whose own fields are those of its op. */
export function asOp(op: OpName) {
  return (call: Call, { slideIndex, sourceId, groupId, ...fields }: ElementAddress) =>
    changeElement(call, op, { slideIndex, sourceId, groupId }, fields);
}

/** Handles a method whose own fields make up one field of its op, which is then applied to each of several elements. */
function asPatch(op: OpName, field: string) {
  return (call: Call, request: { slideIndex: number; sourceIds: string[]; groupId?: string; cells?: object[] }) => {
    const { slideIndex, sourceIds, groupId, cells, ...patch } = request;
    const ops = sourceIds.map((sourceId) =>
      elementOp(op, { slideIndex, sourceId, groupId }, { [field]: compact(patch), cells }),
    );
    return changeSlide(call, slideIndex, ops);
  };
}

/** Renders a preview, without changing the document. The page ends the gesture through the host's internal bridge. */
async function previewAdjustment(call: Call, edit: SlidesArg<"setShapeAdjust">) {
  const { workspace, method, context } = call;
  if (!context?.gestureId) throw invalidArgument(method, "Gesture preview requires a bound gesture identity");
  const op = shapeAdjustOp({ ...edit, slideIndex: indexOf(call, edit.slideIndex) });
  await workspace.beginGesture(context.viewToken, metricsOf(call).revision, op, context.gestureId);
  return workspace.renderGesturePreview(context.viewToken, op);
}

/** Other programs size a table by its grid and not by its frame, so the grid has to follow. */
function resizesTable(slide: RenderSlide, item: SlidesArg<"batchEditTransform">["items"][number], fitWidthPx: number) {
  const table = slide.nodes.find((node) => node.type === "table" && node.sourceId === item.sourceId);
  const differs = (drawn: number, asked: number) => Math.abs((drawn * fitWidthPx) / slide.widthPx - asked) > 0.01;
  return table !== undefined && (differs(table.box.w, item.wPx) || differs(table.box.h, item.hPx));
}

function textOps(slideIndex: number, { cell, paragraphs, anchor, ...text }: SlidesArg<"editTexts">["texts"][number]) {
  const address = { slideIndex, ...text };
  return [
    ...(paragraphs ? [elementOp(cell ? "setTableCell" : "setText", address, { ...cell, paragraphs })] : []),
    ...(anchor ? [elementOp(cell ? "setTableCellAnchor" : "setTextAnchor", address, { ...cell, anchor })] : []),
  ];
}

export const ELEMENT_ROUTES = {
  editText: asTypedOp("setText"),
  editTexts: (call, { slideIndex, texts }) =>
    changeSlide(
      call,
      slideIndex,
      texts.flatMap((text) => textOps(slideIndex, text)),
    ),
  setElementFont: asPatch("setFont", "font"),
  setElementParagraphFormat: asPatch("setParagraphFormat", "format"),
  setTextAnchor: asOp("setTextAnchor"),
  setTextBodyProps: asOp("setTextBodyProps"),

  editFill: (call, edit) => changeElement(call, "setFill", edit, { fill: canonicalFill(edit.fill) }),
  editStroke: (call, edit) =>
    changeElement(call, "setStroke", edit, { stroke: edit.stroke && canonicalStroke(edit.stroke) }),
  setEffects: asOp("setEffects"),
  changeShape: asOp("setShapeGeometry"),
  setShapeAdjust: (call, edit) =>
    edit.preview ? previewAdjustment(call, edit) : changeSlide(call, edit.slideIndex, [shapeAdjustOp(edit)]),
  setLink: (call, edit) => changeElement(call, "setLink", edit, { link: edit.target }),

  editTransform: (call, edit) => changeSlide(call, edit.slideIndex, [editTransformOp(edit, metricsOf(call).sizeEmu)]),
  batchEditTransform(call, { items, ...page }) {
    const { sizeEmu } = metricsOf(call);
    const slide = slideAt(call, page.slideIndex);
    const ops = items.map((item) => {
      const op = editTransformOp({ ...page, ...item }, sizeEmu);
      return slide && resizesTable(slide, item, page.fitWidthPx) ? { ...op, resizeTableGrid: true } : op;
    });
    return changeSlide(call, page.slideIndex, ops);
  },
  editConnectorEndpoints(call, edit) {
    const { sizeEmu } = metricsOf(call);
    const emu = (px: number) => pxToEmu(px, edit.fitWidthPx, sizeEmu);
    return changeElement(call, "setConnectorEndpoints", edit, {
      p1: { x: emu(edit.x1Px), y: emu(edit.y1Px) },
      p2: { x: emu(edit.x2Px), y: emu(edit.y2Px) },
      start: edit.start,
      end: edit.end,
    });
  },
  flipElements: (call, { slideIndex, sourceIds: els, axis, groupId }) =>
    changeSlide(call, slideIndex, [slideOp("flipElements", slideIndex, { els, axis, group: groupId || undefined })]),
  reorderElement: asOp("reorderElement"),
  async groupElements(call, { slideIndex, sourceIds: els }) {
    const grouped = await addToSlide(call, slideIndex, slideOp("groupElements", slideIndex, { els }));
    return grouped && { slide: grouped.slide, groupId: grouped.sourceId };
  },
  ungroupElement: asOp("ungroupElement"),

  addElement: (call, element) => addToSlide(call, element.slideIndex, addElementOp(element, metricsOf(call).sizeEmu)),
  deleteElement: (call, element) => changeSlide(call, element.slideIndex, [deleteElementOp(element)]),

  async applyEditScript(call, sent) {
    const { workspace, accessToken, historyBatches } = call;
    const before = slideAt(call, sent.slideIndex);
    // The page names elements by their run-time ids.
    const script = before ? scriptWithRoundMarks(sent, underRunTimeIds(before)) : sent;
    const expectedRevision = () => metricsOf(call).revision;
    const runId = historyBatches.runId(accessToken);
    const request = { script, expectedRevision, shown: call.shown, runId, keepsOthers: sent.keepsOthers };
    const { transaction } = await workspace.mutateEditScript(accessToken, compact(request));
    if (!transaction.applied) return failureOf(transaction, "edit rejected");
    const slide = slideAt(call, script.slideIndex);
    return slide && { slide };
  },
} satisfies Partial<Routes>;
