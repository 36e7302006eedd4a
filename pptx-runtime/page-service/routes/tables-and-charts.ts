import { compact, unlessEmpty } from "../../../shared/index.ts";
import type { ChartKind } from "../../contract/index.ts";
import type { OpName } from "../../ops/index.ts";
import type { Call, Routes } from "../call.ts";
import { addToSlide, metricsOf, mutate, read, slideAt } from "../document.ts";
import { type ElementAddress, elementOp, slideOp } from "../edit-ops.ts";
import { invalidField } from "../errors.ts";
import { findRenderNode } from "../render-nodes.ts";
import { reported } from "../transactions.ts";
import { asTypedOp } from "../typing.ts";
import { type FramePx, frameInEmu, ptToEmu, pxToEmu } from "../view-units.ts";
import { asOp, changeElement } from "./elements.ts";

function addFrame(call: Call, op: OpName, request: FramePx & { slideIndex: number }) {
  const { slideIndex, xPx, yPx, wPx, hPx, fitWidthPx, ...content } = request;
  const offset = frameInEmu({ xPx, yPx, wPx, hPx, fitWidthPx }, metricsOf(call).sizeEmu);
  return addToSlide(call, slideIndex, slideOp(op, slideIndex, { ...content, offset }));
}

/** Applies ops after which the element is read again. It may have a new id then, which is in the answer. */
async function rebuild(call: Call, op: OpName, { slideIndex, sourceId, ...fields }: ElementAddress & object) {
  const { transaction } = await mutate(call, [elementOp(op, { slideIndex, sourceId }, fields)]);
  const slide = transaction.applied ? slideAt(call, slideIndex) : null;
  if (!slide) return null;
  const newId = reported(transaction.records?.[0], "elementId");
  const isRenamed = typeof newId === "string" && !findRenderNode(slide.nodes, sourceId);
  return { slide, sourceId: isRenamed ? newId : sourceId };
}

/** The op's fields for a kind of chart. Horizontal bars aren't a kind of their own there, but a direction. */
function kindFields(kind: ChartKind | undefined) {
  return kind === "barH" ? { kind: "bar", barDir: "bar" } : { kind };
}

export const TABLE_AND_CHART_ROUTES = {
  addTable: (call, table) => addFrame(call, "addTable", table),
  editTableCell: asTypedOp("setTableCell"),
  setTableCellAnchor: asOp("setTableCellAnchor"),
  tableStructure: (call, edit) => rebuild(call, "tableStructure", edit),
  tableMerge: (call, edit) => rebuild(call, "tableMerge", edit),
  setTableColWidth(call, edit) {
    const wEmu = pxToEmu(edit.wPx, edit.fitWidthPx, metricsOf(call).sizeEmu);
    return changeElement(call, "setTableColWidth", edit, { col: edit.col, wEmu });
  },
  setTableRowHeight(call, edit) {
    const hEmu = pxToEmu(edit.hPx, edit.fitWidthPx, metricsOf(call).sizeEmu);
    return changeElement(call, "setTableRowHeight", edit, { row: edit.row, hEmu });
  },
  editTableStyle(call, { slideIndex, sourceId, styleName, borderWidthPt, ...look }) {
    if (borderWidthPt === null) throw invalidField(call.method, "borderWidthPt", "must be a finite number");
    const borderWidthEmu = borderWidthPt === undefined ? undefined : ptToEmu(borderWidthPt);
    const styling = { styleName, edit: unlessEmpty({ ...look, borderWidthEmu }) };
    return rebuild(call, "setTableStyle", { slideIndex, sourceId, ...styling });
  },

  addChart(call, chart) {
    const request = { ...chart, ...kindFields(chart.kind) };
    return addFrame(call, "addChart", request);
  },
  editChart(call, { slideIndex, sourceId, kind, colorScheme: schemeKey, inPlace, ...changes }) {
    const schemes = schemeKey ? read(call, "getChartColorSchemes") : null;
    const colorScheme = schemes?.find(({ key }) => key === schemeKey)?.colors;
    const edit = { slideIndex, sourceId, inPlace, patch: compact({ ...changes, ...kindFields(kind), colorScheme }) };
    return rebuild(call, "setChart", edit);
  },
} satisfies Partial<Routes>;
