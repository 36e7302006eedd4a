/** Outlining the selected shapes and pictures. Changes that follow each other closely are sent as one. */
import { createStore } from "zustand";
import type { StrokeStyle } from "../../../pptx-runtime/contract/index.ts";
import type { RenderStroke } from "../../../pptx-runtime/render/portable.ts";
import { type Deferred, deferred } from "../../../shared/index.ts";
import { api, type EditorState, editor, reportFailure, trackEdit } from "../editor/index.ts";
import { type LinePatch, lineRecord } from "./line-style.ts";
import { editTargets, isFormattable } from "./targets.ts";

const PAUSE_MS = 200;

interface LineChange {
  readonly asked: EditorState;
  readonly patch: LinePatch;
}

/** The change that the slide doesn't show yet. Controls already show it, so that each step starts from the last. */
export const unshownLine = createStore<LineChange | null>(() => null);

let waiting: { change: LineChange; timer: ReturnType<typeof setTimeout>; sent: Deferred<void> } | undefined;

function changeStroke(change: (before: RenderStroke | undefined) => StrokeStyle | null, asked: EditorState) {
  return editTargets(
    isFormattable,
    (address, node) => {
      const stroke = change(node.stroke);
      if (!asked.master) return api.editStroke({ ...address, stroke });
      const plain = stroke && { color: stroke.color, widthPt: stroke.widthPt };
      return api.masterEditStroke({ sourceId: address.sourceId, stroke: plain });
    },
    asked,
  );
}

async function sendWaiting(): Promise<void> {
  if (!waiting) return;
  const { change, timer, sent } = waiting;
  waiting = undefined;
  clearTimeout(timer);
  await changeStroke((before) => lineRecord(before, change.patch), change.asked).catch(reportFailure);
  if (unshownLine.getState() === change) unshownLine.setState(null, true);
  sent.resolve();
}

/**
 * Gathers changes of the outline, and sends them after a pause. Those for other elements are sent before. A failure is
 * reported here.
 */
export function queueLineChange(patch: LinePatch, { atOnce = false } = {}): Promise<void> {
  const asked = editor.getState();
  if (waiting?.change.asked.selectedIds !== asked.selectedIds) void sendWaiting();
  const change = { asked, patch: { ...waiting?.change.patch, ...patch } };
  const sent = waiting?.sent ?? deferred<void>();
  clearTimeout(waiting?.timer);
  waiting = { change, sent, timer: setTimeout(sendWaiting, PAUSE_MS) };
  unshownLine.setState(change, true);
  if (atOnce) void sendWaiting();
  // Saving and undoing wait for tracked edits.
  return trackEdit(sent.promise);
}

export function outlineInColor(color: string): Promise<void> {
  return queueLineChange({ color, gradient: undefined }, { atOnce: true });
}

export function removeLine(): Promise<void> {
  void sendWaiting();
  return changeStroke(() => null, editor.getState());
}
