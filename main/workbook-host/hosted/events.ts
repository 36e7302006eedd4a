/** What the surface manager hears of a workbook. */
import { compact, runUnobserved } from "../../../shared/index.ts";
import type { HostedEditorSnapshot } from "../../../shared/surfaces/index.ts";
import type {
  HostedEditorDelivery,
  HostedEditorDisplay,
  HostedEditorEvent,
  HostedSubscribeRequest,
  HostedSubscribeResult,
} from "../../editor-surface/index.ts";
import type { WorkbookHost } from "../state/host.ts";
import type { XlsxHostedWorkbook } from "../state/hosted.ts";

export function hostedSnapshot(hosted: XlsxHostedWorkbook): HostedEditorSnapshot {
  const { identity, display, rendererState, eventCursor, recovery } = hosted;
  return compact({ identity, display, rendererState, eventCursor, recovery });
}

export function snapshotAndSubscribe(
  host: WorkbookHost,
  { handle, expectedGeneration, after }: HostedSubscribeRequest,
  handler: (delivery: HostedEditorDelivery) => void,
): HostedSubscribeResult {
  const hosted = host.hosted.get(handle);
  if (!hosted) throw new Error("Unknown hosted xlsx editor");
  const snapshot = hostedSnapshot(hosted);
  if (expectedGeneration !== hosted.identity.generation) return { kind: "stale-binding", current: snapshot };
  if (after !== null && (after < 0 || after > hosted.eventCursor)) {
    return { kind: "resync-required", currentIdentity: hosted.identity, reason: "cursor-gap" };
  }
  hosted.subscribers.add(handler);
  return { kind: "subscribed", snapshot, unsubscribe: () => void hosted.subscribers.delete(handler) };
}

export function emitHosted(hosted: XlsxHostedWorkbook, event: HostedEditorEvent): void {
  const envelope = { identity: hosted.identity, sequence: ++hosted.eventCursor, event };
  for (const subscriber of [...hosted.subscribers]) runUnobserved(() => subscriber({ kind: "event", envelope }));
}

export function changeDisplay(hosted: XlsxHostedWorkbook, change: Partial<HostedEditorDisplay>): void {
  hosted.display = { ...hosted.display, ...change };
  emitHosted(hosted, { kind: "display-changed", display: hosted.display });
}
