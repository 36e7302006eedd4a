import type { VirtualItem } from "@tanstack/react-virtual";
import type { PointerEvent } from "react";
import { Icon } from "../../ui-kit/index.ts";
import { reportFailure, selectedSlideIndices, useEditor } from "../editor/index.ts";
import { collapseSection, renameSection, sectionName } from "../whole-slides/index.ts";
import type { Row } from "./rows.ts";
import { SlideEntry } from "./slide-entry.tsx";
import styles from "./strip.module.css";
import { t } from "./texts.ts";

export const rowId = (key: string) => `strip-${key}`;

interface RowViewProps {
  readonly row: Row;
  readonly item: VirtualItem;
  readonly thumbnailWidth: number | undefined;
  /** Measures the row, if its height follows from its words. */
  readonly measure: ((element: Element | null) => void) | undefined;
  readonly onPress: (event: PointerEvent, row: Row) => void;
}

export function RowView({ row, item, thumbnailWidth, measure, onPress }: RowViewProps) {
  const isCurrent = useEditor((state) => row.kind === "slide" && state.current === row.index);
  const isSelected = useEditor((state) => row.kind === "slide" && selectedSlideIndices(state).includes(row.index));
  const shared = {
    ref: measure,
    id: rowId(row.key),
    role: "treeitem",
    style: { top: item.start },
    "data-index": item.index,
    onPointerDown: (event: PointerEvent) => onPress(event, row),
  };
  if (row.kind === "slide") {
    const { index, slide, sectionId } = row;
    const state = {
      "aria-label": thumbnailWidth ? t.slide({ n: index + 1 }) : undefined,
      "aria-level": sectionId ? 2 : 1,
      "aria-selected": isSelected,
      "aria-current": isCurrent,
    };
    return (
      <div {...shared} {...state} className={styles.slide} data-hidden={slide.hidden}>
        <SlideEntry slide={slide} index={index} width={thumbnailWidth} />
      </div>
    );
  }
  const { section, start, end, isCollapsed } = row;
  const heading = {
    "aria-expanded": !isCollapsed,
    title: sectionName(section),
    onClick: () => collapseSection(section.id, !isCollapsed),
    onDoubleClick: () => renameSection(section).catch(reportFailure),
  };
  return (
    <div {...shared} {...heading} className={styles.section}>
      <Icon name={isCollapsed ? "chevronRight" : "chevronDown"} size={12} />
      <span className={styles.name}>{sectionName(section)}</span>
      <span aria-hidden className={styles.count}>
        {end - start}
      </span>
    </div>
  );
}
