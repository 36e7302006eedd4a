import { useLayoutEffect, useRef } from "react";
import {
  closePane,
  panesShowing,
  setSplitPaneTarget,
  useSplitView,
  useSplitViewShortcuts,
  useThreadList,
} from "../threads/index.ts";
import styles from "./screens.module.css";
import { ThreadScreen } from "./thread-screen.tsx";

/** The open thread, alone or side by side with others. */
export function ThreadPanes({ threadId }: { readonly threadId: string }) {
  const { viewMode, splitPaneThreadIds } = useSplitView();
  const threads = useThreadList((list) => list.threads);
  const before = useRef(threadId);
  const isSplit = viewMode === "split";
  const panes = isSplit
    ? panesShowing(splitPaneThreadIds, threadId, before.current).filter(
        (id) => id === threadId || (threads.has(id) && threads.get(id)?.deletedAt === undefined),
      )
    : [threadId];
  const wanted = panes.join();
  useSplitViewShortcuts();
  useLayoutEffect(() => {
    before.current = threadId;
    if (isSplit && wanted !== useSplitView.getState().splitPaneThreadIds.join())
      useSplitView.setState({ splitPaneThreadIds: wanted.split(",") });
  }, [threadId, isSplit, wanted]);

  // Moves the focus into the thread that has become the open one. After a click this isn't needed, because the click
  // has set the focus itself.
  const host = useRef<HTMLDivElement>(null);
  const pressedId = useRef<string>(undefined);
  useLayoutEffect(() => {
    if (isSplit && pressedId.current !== threadId)
      host.current?.querySelector<HTMLElement>("[data-target=true] [data-input-region] [role=textbox]")?.focus();
    pressedId.current = undefined;
  }, [threadId, isSplit]);

  return (
    <div ref={host} className={styles.panes}>
      {panes.map((id) => {
        const isTarget = id === threadId;
        const take = () => {
          pressedId.current = id;
          setSplitPaneTarget(id);
        };
        return (
          // biome-ignore lint/a11y/noStaticElementInteractions: it only notes which thread is worked in
          <div
            key={id}
            className={styles.pane}
            data-target={panes.length > 1 ? isTarget : undefined}
            onPointerDown={isTarget ? undefined : take}
            onKeyDown={isTarget ? undefined : take}
          >
            <ThreadScreen
              threadId={id}
              isAside={!isTarget}
              onClose={panes.length > 1 ? () => closePane(id) : undefined}
            />
          </div>
        );
      })}
    </div>
  );
}
