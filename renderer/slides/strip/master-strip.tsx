/** In the master view: each master, with its layouts under it. */
import { useVirtualizer } from "@tanstack/react-virtual";
import { type KeyboardEvent, useEffect, useRef } from "react";
import { usePerform } from "../../ui-kit/index.ts";
import { SlideCanvas } from "../drawing/index.ts";
import { type MasterView, useEditor } from "../editor/index.ts";
import { openMasterPart } from "../master/index.ts";
import { layoutName } from "../whole-slides/index.ts";
import styles from "./strip.module.css";
import { t } from "./texts.ts";

const MARGINS = { master: 32, layout: 64 };
const USUAL_ROW_HEIGHT = 116;

export function MasterStrip({ width, master: { items, index } }: { width: number; master: MasterView }) {
  const scroller = useRef<HTMLDivElement>(null);
  const perform = usePerform();
  const layouts = useEditor((state) => state.layouts);
  const list = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => USUAL_ROW_HEIGHT,
    paddingStart: 6,
  });
  useEffect(() => list.scrollToIndex(index), [list, index]);

  function onKeyDown(event: KeyboardEvent) {
    const next = { ArrowUp: index - 1, ArrowDown: index + 1, Home: 0, End: items.length - 1 }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    perform(() => openMasterPart(next));
  }

  /** The name of a master. If there are several, each is known by its design. */
  function masterName(partPath: string): string {
    const isOnly = items.filter(({ kind }) => kind === "master").length === 1;
    return (!isOnly && layouts.find(({ masterPath }) => masterPath === partPath)?.design) || t.master();
  }

  const drawn = list.getVirtualItems();
  return (
    <div
      ref={scroller}
      role="listbox"
      tabIndex={0}
      aria-label={t.masters()}
      aria-activedescendant={drawn.some((row) => row.index === index) ? `master-part-${index}` : undefined}
      className={styles.strip}
      style={{ width }}
      onKeyDown={onKeyDown}
    >
      <div className={styles.rows} style={{ height: list.getTotalSize() }}>
        {drawn.map((row) => {
          const item = items[row.index];
          if (!item) return null;
          const option = {
            id: `master-part-${row.index}`,
            role: "option",
            "aria-selected": row.index === index,
            "data-index": row.index,
            onPointerDown: () => perform(() => openMasterPart(row.index)),
          };
          const thumbnailWidth = width - MARGINS[item.kind];
          return (
            <div
              key={item.partPath}
              ref={list.measureElement}
              {...option}
              className={styles.part}
              style={{ top: row.start }}
            >
              <div className={styles.thumbnail}>
                <SlideCanvas slide={item.slide} width={thumbnailWidth} />
              </div>
              <span className={styles.name} style={{ width: thumbnailWidth }}>
                {item.kind === "master" ? masterName(item.partPath) : layoutName(item.name)}
              </span>
            </div>
          );
        })}
      </div>
    </div>
  );
}
