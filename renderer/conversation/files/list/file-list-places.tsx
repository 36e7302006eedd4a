/** The places of the file list: in a pop-over at the thread's header, or in a fixed pane beside the conversation. */
import { useLayoutEffect, useRef, useState } from "react";
import { IconButton, Popover, SidePane } from "../../../ui-kit/index.ts";
import { changePanel, usePanel } from "../../panel/index.ts";
import { t } from "../texts.ts";
import { FileList } from "./file-list.tsx";
import styles from "./list.module.css";

/** The height of the pop-over's own padding, and of the gaps above and below it. */
const SURROUND_PX = 32;

/** Limits the pop-over's height so that it ends above the composer. */
function useFilePopoverPlacement(isOpen: boolean) {
  const anchor = useRef<HTMLButtonElement>(null);
  const [maxHeight, setMaxHeight] = useState<number>();
  useLayoutEffect(() => {
    const button = anchor.current;
    const region = document.querySelector("[data-input-region]");
    if (!isOpen || !button || !region) return;
    const observer = new ResizeObserver(() =>
      setMaxHeight(region.getBoundingClientRect().top - button.getBoundingClientRect().bottom - SURROUND_PX),
    );
    observer.observe(region);
    observer.observe(document.body);
    return () => observer.disconnect();
  }, [isOpen]);
  return { anchor, maxHeight };
}

export function FilesButton({ threadId }: { readonly threadId: string }) {
  const isFixed = usePanel(threadId, (panel) => panel.fixedRightPanel === "files");
  const [isOpen, setOpen] = useState(false);
  const { anchor, maxHeight } = useFilePopoverPlacement(isOpen);
  function onOpenChange(open: boolean) {
    if (open && isFixed) changePanel(threadId, { fixedRightPanel: "none" });
    setOpen(open);
  }
  function fix() {
    setOpen(false);
    changePanel(threadId, { fixedRightPanel: "files" });
  }
  const trigger = <IconButton ref={anchor} icon="folder" label={t.files()} />;
  return (
    <Popover label={t.files()} align="end" open={isOpen} onOpenChange={onOpenChange} trigger={trigger}>
      <div className={styles.dropped} style={{ maxHeight }}>
        <FileList
          threadId={threadId}
          action={<IconButton icon="pin" label={t.pin()} onClick={fix} />}
          onOpened={() => setOpen(false)}
        />
      </div>
    </Popover>
  );
}

export function FilePane({ threadId }: { readonly threadId: string }) {
  return (
    <SidePane
      title={t.files()}
      className={styles.pane}
      onClose={() => changePanel(threadId, { fixedRightPanel: "none" })}
    >
      <FileList threadId={threadId} />
    </SidePane>
  );
}
