/** Opens the newest delivery of the thread on screen automatically, but only once. */
import { useEffect } from "react";
import { useShallow } from "zustand/react/shallow";
import { useThreadState } from "../chat/index.ts";
import { changePanel, getPanel, openPreviewTab, previewTab } from "../panel/index.ts";
import { openThreadFile } from "../previews/index.ts";
import { unaskedOpening } from "../surfaces/index.ts";
import { useThread } from "../threads/index.ts";
import { latestFileDelivery } from "./deliveries.ts";

export function useAutoOpenDeliveredFile(threadId: string): void {
  const projectPath = useThread(threadId)?.projectPath;
  const delivery = useThreadState(
    threadId,
    useShallow(({ messages }) => (projectPath ? latestFileDelivery(messages, projectPath) : undefined)),
  );
  useEffect(() => {
    if (!delivery) return;
    const eventKey = `${delivery.timestamp}:${delivery.path}`;
    const consumed = getPanel(threadId).autoOpenConsumedKey ?? "";
    // After the newest reply was deleted, an earlier delivery is the latest again. It must not open a second time.
    if (eventKey === consumed || delivery.timestamp < Number.parseFloat(consumed)) return;
    changePanel(threadId, { autoOpenConsumedKey: eventKey });
    const { site, path } = delivery;
    void unaskedOpening(threadId).then((opening) => {
      if (site) openPreviewTab(threadId, previewTab({ type: "site", appId: site.appId, title: site.name }), opening);
      else openThreadFile(threadId, path, opening);
    });
  }, [threadId, delivery]);
}
