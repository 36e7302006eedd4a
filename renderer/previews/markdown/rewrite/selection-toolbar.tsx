import { useEffect, useState } from "react";
import { clamp } from "../../../../shared/index.ts";
import type { MappedSelection, RewriteAction } from "../../../../shared/reports/index.ts";
import { Button, type IconName } from "../../../ui-kit/index.ts";
import styles from "../markdown.module.css";
import { t } from "../texts.ts";
import type { ReportSourceMap } from "./records.ts";
import { mapSelectionToSource } from "./selection.ts";
import { useReportRewriteSender } from "./sender.ts";

const ACTIONS: readonly (readonly [RewriteAction, IconName])[] = [
  ["polish", "magic"],
  ["expand", "expand"],
  ["shorten", "collapse"],
];

/** The room that the toolbar needs, with its gap to the text. */
const ROOM = { halfWidth: 128, height: 48 };

interface Offer {
  readonly selection: MappedSelection;
  readonly x: number;
  readonly y: number;
  readonly placement: "above" | "below";
}

function offerIn(scroller: HTMLElement, map: ReportSourceMap): Offer | undefined {
  const selected = getSelection();
  const range = selected?.rangeCount === 1 ? selected.getRangeAt(0) : undefined;
  const selection = range && mapSelectionToSource(scroller, range, map);
  if (!selection) return undefined;
  const [box, clip] = [range.getBoundingClientRect(), scroller.getBoundingClientRect()];
  if (box.bottom <= clip.top || box.top >= clip.bottom) return undefined;
  const x = clamp(box.left + box.width / 2, clip.left + ROOM.halfWidth, clip.right - ROOM.halfWidth);
  if (box.top - ROOM.height >= clip.top) return { selection, x, y: box.top, placement: "above" };
  return { selection, x, y: Math.min(box.bottom, clip.bottom - ROOM.height), placement: "below" };
}

/** There is none while the pointer is still selecting. */
function useOffer(scroller: HTMLElement, map: ReportSourceMap): Offer | undefined {
  const [offer, setOffer] = useState<Offer>();
  useEffect(() => {
    const listening = new AbortController();
    const options = { signal: listening.signal };
    let isSelecting = false;
    const update = () => setOffer(isSelecting ? undefined : offerIn(scroller, map));
    const selecting = (now: boolean) => () => {
      isSelecting = now;
      update();
    };
    scroller.addEventListener("pointerdown", selecting(true), options);
    document.addEventListener("pointerup", selecting(false), options);
    document.addEventListener("pointercancel", selecting(false), options);
    document.addEventListener("selectionchange", update, options);
    scroller.addEventListener("scroll", update, options);
    scroller.addEventListener("keydown", ({ key }) => key === "Escape" && getSelection()?.removeAllRanges(), options);
    const observer = new ResizeObserver(update);
    observer.observe(scroller);
    return () => {
      listening.abort();
      observer.disconnect();
      setOffer(undefined);
    };
  }, [scroller, map]);
  return offer;
}

interface SelectionToolbarProps {
  /** It holds the report, and is all that can be seen of it. */
  readonly scroller: HTMLElement;
  readonly map: ReportSourceMap;
  readonly reportPath: string;
}

export function DeepResearchSelectionToolbar({ scroller, map, reportPath }: SelectionToolbarProps) {
  const offer = useOffer(scroller, map);
  const sendRewrite = useReportRewriteSender(reportPath, map.source);
  if (!offer) return null;
  const ask = async (action: RewriteAction) => {
    if (await sendRewrite(action, offer.selection)) getSelection()?.removeAllRanges();
  };
  return (
    <div
      role="toolbar"
      aria-label={t.rewriteToolbar()}
      className={styles.selectionToolbar}
      data-placement={offer.placement}
      style={{ left: offer.x, top: offer.y }}
      onMouseDown={(press) => press.preventDefault()}
    >
      {ACTIONS.map(([action, icon]) => (
        <Button key={action} variant="ghost" icon={icon} onClick={() => ask(action)}>
          {t[action]()}
        </Button>
      ))}
    </div>
  );
}
