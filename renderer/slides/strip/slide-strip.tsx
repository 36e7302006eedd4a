/** The deck's slides, of which only those in sight are drawn. */
import { useVirtualizer } from "@tanstack/react-virtual";
import {
  type FocusEvent,
  type KeyboardEvent,
  type PointerEvent,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { ContextMenu, commandForKey, isChrome, usePerform } from "../../ui-kit/index.ts";
import { type EditorState, editor, selectedSlideIndices, useEditor } from "../editor/index.ts";
import { inviteInputMethod, typeIntoSelection } from "../stage/index.ts";
import { collapseSection, moveSelectedSlides, sectionMenu, sectionOf } from "../whole-slides/index.ts";
import { SLIDE_MENU, STRIP_KEYS } from "./commands.ts";
import { beginDrag } from "./drag.ts";
import { RowView, rowId } from "./row-view.tsx";
import { dropAt, type Row, rowsOf } from "./rows.ts";
import { pickSlide } from "./slide-selection.ts";
import styles from "./strip.module.css";
import { t } from "./texts.ts";
import { yieldToSelection } from "./yield-keys.ts";

/** The room that a row has beside its thumbnail, and above and below it. */
const MARGIN = { across: 52, down: 12 };
const HEADING_HEIGHT = 28;
const USUAL_OUTLINE_HEIGHT = 72;

export function SlideStrip({ width, asOutline }: { readonly width: number; readonly asOutline: boolean }) {
  const slides = useEditor((state) => state.slides);
  const sections = useEditor((state) => state.sections);
  const collapsedIds = useEditor((state) => state.collapsedSectionIds);
  const current = useEditor((state) => state.current);
  const rows = useMemo(() => rowsOf(slides, sections, collapsedIds), [slides, sections, collapsedIds]);
  const scroller = useRef<HTMLDivElement>(null);
  const pressedRow = useRef<Row>(undefined);
  const [gap, setGap] = useState<number>();
  const perform = usePerform<EditorState>();
  // People who have just made a slide in the strip go on by typing its title.
  useEffect(() => (scroller.current ? inviteInputMethod(scroller.current) : undefined), []);
  useEffect(() => (scroller.current ? yieldToSelection(scroller.current) : undefined), []);

  const thumbnailWidth = width - MARGIN.across;
  const slideHeight = useEditor(({ size }) =>
    asOutline ? USUAL_OUTLINE_HEIGHT : (thumbnailWidth * size.cy) / size.cx + MARGIN.down,
  );
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: (index) => (rows[index]?.kind === "section" ? HEADING_HEIGHT : slideHeight),
    // The key includes the height, since a measured one holds for one size of thumbnail only.
    getItemKey: useCallback((index: number) => `${rows[index]?.key}/${slideHeight}`, [rows, slideHeight]),
    paddingStart: 6,
    paddingEnd: 32,
    overscan: 1,
  });

  const currentRow = rows.findIndex((row) => row.kind === "slide" && row.index === current);
  const currentKey = slides[current]?.slideId;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only going to another slide opens its section
  useEffect(() => {
    const section = sectionOf(sections, current);
    if (section && currentRow < 0) collapseSection(section.id, false);
  }, [currentKey]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: folding a section above the slide must not scroll to it
  useEffect(() => {
    const place = list.measurementsCache[currentRow];
    const top = list.scrollOffset ?? 0;
    // Asking the list to scroll makes the browser lay out the page at once, even if nothing has to move.
    const isInSight = place && place.start >= top && place.end <= top + (list.scrollRect?.height ?? 0);
    if (currentRow >= 0 && !isInSight) list.scrollToIndex(currentRow);
  }, [current, currentKey, currentRow < 0, slideHeight]);

  function onPress(event: PointerEvent, row: Row) {
    pressedRow.current = row;
    if (row.kind === "section" || !scroller.current) return;
    const isSelected = selectedSlideIndices(editor.getState()).includes(row.index);
    const isModified = event.shiftKey || event.ctrlKey || event.metaKey;
    // A press on one of several selected slides may begin to drag them all, or open their menu.
    const keepsSelection =
      isSelected && editor.getState().chosenSlideIds.length > 1 && (event.button > 0 || !isModified);
    if (!keepsSelection) pickSlide(row.index, event.button === 0 ? event : {});
    if (event.button > 0 || isModified) return;
    let over = 0;
    beginDrag(event, {
      scroller: scroller.current,
      onOver(offset) {
        const item = list.getVirtualItemForOffset(offset);
        over = item ? item.index + (offset > item.start + item.size / 2 ? 1 : 0) : 0;
        setGap(over);
      },
      onEnd(outcome) {
        setGap(undefined);
        if (outcome === "drop") perform(() => moveSelectedSlides(() => dropAt(rows, over)));
        else if (outcome === "click" && keepsSelection) pickSlide(row.index);
      },
    });
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.target !== event.currentTarget) return;
    pressedRow.current = undefined;
    const command = commandForKey(STRIP_KEYS, event.nativeEvent, editor.getState(), "page");
    if (!command) return typeIntoSelection(event.nativeEvent);
    event.preventDefault();
    perform(command.run);
  }

  const menu = (state: EditorState) =>
    pressedRow.current?.kind === "section" ? sectionMenu(state, pressedRow.current.section) : SLIDE_MENU;
  const items = list.getVirtualItems();
  const isCurrentDrawn = currentKey && items.some(({ index }) => index === currentRow);
  const gapTop = items.find(({ index }) => index === gap)?.start ?? items.find(({ index }) => index + 1 === gap)?.end;
  return (
    <ContextMenu
      ref={scroller}
      items={menu}
      role="tree"
      tabIndex={0}
      aria-label={t.slides()}
      aria-multiselectable
      aria-activedescendant={isCurrentDrawn ? rowId(currentKey) : undefined}
      className={styles.strip}
      style={{ width }}
      data-dragging={gap === undefined ? undefined : ""}
      onKeyDown={onKeyDown}
      onPointerDownCapture={() => {
        pressedRow.current = undefined;
      }}
      onFocus={() => editor.setState({ inStrip: true })}
      onBlur={({ relatedTarget }: FocusEvent) => isChrome(relatedTarget) || editor.setState({ inStrip: false })}
    >
      <div className={styles.rows} style={{ height: list.getTotalSize() }}>
        {items.map((item) => {
          const row = rows[item.index];
          return (
            row && (
              <RowView
                key={item.key}
                row={row}
                item={item}
                thumbnailWidth={asOutline ? undefined : thumbnailWidth}
                measure={asOutline ? list.measureElement : undefined}
                onPress={onPress}
              />
            )
          );
        })}
        {gapTop !== undefined && <div className={styles.gap} style={{ top: gapTop }} />}
      </div>
    </ContextMenu>
  );
}
