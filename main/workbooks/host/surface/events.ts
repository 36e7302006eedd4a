/** What the surface manager hears of a workbook. */
import {
  emitHosted,
  type HostedEditorDelivery,
  type HostedEditorDisplay,
  type HostedSubscribeRequest,
  type HostedSubscribeResult,
  hostedSnapshot,
  subscribeToHosted,
} from "../../../editor-surface/index.ts";
import type { WorkbookHost } from "../state/host.ts";
import type { XlsxHostedWorkbook } from "../state/hosted.ts";

export { emitHosted, hostedSnapshot };

export function snapshotAndSubscribe(
  host: WorkbookHost,
  request: HostedSubscribeRequest,
  handler: (delivery: HostedEditorDelivery) => void,
): HostedSubscribeResult {
  const hosted = host.hosted.get(request.handle);
  if (!hosted) throw new Error("Unknown hosted xlsx editor");
  return subscribeToHosted(hosted, request, handler);
}

export function changeDisplay(hosted: XlsxHostedWorkbook, change: Partial<HostedEditorDisplay>): void {
  hosted.display = { ...hosted.display, ...change };
  emitHosted(hosted, { kind: "display-changed", display: hosted.display });
}
