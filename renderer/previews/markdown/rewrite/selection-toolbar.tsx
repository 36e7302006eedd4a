import { useEffect, useRef, useState } from "react";
import { clamp } from "../../../../shared/index.ts";
import {
  type MappedSelection,
  type RewriteAction,
  rewriteRequestText,
  shownRewrite,
} from "../../../../shared/reports/index.ts";
import { Button, type IconName } from "../../../ui-kit/index.ts";
import { usePreviewHost } from "../../host.ts";
import styles from "../markdown.module.css";
import { t } from "../texts.ts";
import { passageAt } from "./passage.ts";
import type { ReportSourceMap } from "./records.ts";

/** The maximum length of the quoted passage in the line that represents the request in lists. */
const NAMED_MAX_LENGTH = 120;

const PIECES = "[data-deepresearch-slot-id], [data-deepresearch-protected-kind=citation]";

const ACTIONS: readonly (readonly [RewriteAction, IconName])[] = [
  ["polish", "magic"],
  ["expand", "expand"],
  ["shorten", "collapse"],
];

/** The space for the toolbar and its distance to the text. */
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

/** The toolbar's position. Undefined while the person is still selecting with the pointer. */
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
  /** The element that contains the report, and scrolls it. */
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

type Edge = "start" | "end";

/** The length of a piece's text before an edge of the selection. */
function textOffsetWithin(piece: Element, range: Range, edge: Edge): number {
  const before = new Range();
  before.selectNodeContents(piece);
  const point = [range[`${edge}Container`], range[`${edge}Offset`]] as const;
  const side = before.comparePoint(...point);
  if (side === 0) before.setEnd(...point);
  return side < 0 ? 0 : before.toString().length;
}

function selectionEndpointToByte(piece: HTMLElement, range: Range, edge: Edge, map: ReportSourceMap) {
  const { deepresearchSlotId, deepresearchProtectedStartByte, deepresearchProtectedEndByte } = piece.dataset;
  const slot = map.slots.find(({ slotId }) => slotId === deepresearchSlotId);
  if (slot) return slot.utf16BoundaryToUtf8Byte[textOffsetWithin(piece, range, edge)];
  return Number(edge === "start" ? deepresearchProtectedStartByte : deepresearchProtectedEndByte);
}

/** Converts a selection on the page to a range of bytes in the file. `root` has the report as rendered from `map`. */
function mapSelectionToSource(root: Element, range: Range, map: ReportSourceMap): MappedSelection | undefined {
  if (range.collapsed) return undefined;
  // A triple click selects up to the start of the next block, which isn't meant to be part of the selection.
  const isSelected = (piece: Element) =>
    range.intersectsNode(piece) && textOffsetWithin(piece, range, "start") < textOffsetWithin(piece, range, "end");
  const pieces = [...root.querySelectorAll<HTMLElement>(PIECES)];
  const [first, last] = [pieces.find(isSelected), pieces.findLast(isSelected)];
  const startByte = first && selectionEndpointToByte(first, range, "start", map);
  const endByte = last && selectionEndpointToByte(last, range, "end", map);
  if (startByte === undefined || endByte === undefined) return undefined;
  return passageAt(map, { startByte, endByte }, range.toString());
}

function shortened(text: string): string {
  const characters = [...text.replace(/\s+/g, " ").trim()];
  return characters.slice(0, NAMED_MAX_LENGTH).join("") + (characters.length > NAMED_MAX_LENGTH ? "…" : "");
}

/** Returns whether the request was accepted. A request is refused while another one is being sent. */
function useReportRewriteSender(reportPath: string, source: string) {
  const { sendMessage } = usePreviewHost();
  const isSending = useRef(false);
  return async (action: RewriteAction, selection: MappedSelection): Promise<boolean> => {
    if (isSending.current) return false;
    isSending.current = true;
    try {
      return await sendMessage({
        content: t[`${action}This`]({ text: shortened(selection.selectedText) }),
        displayContentBlocks: [{ type: "text", text: shownRewrite(action, selection.selectedText), displayOnly: true }],
        agentContent: rewriteRequestText(reportPath, source, action, selection),
      });
    } finally {
      isSending.current = false;
    }
  };
}
