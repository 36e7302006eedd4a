import type { CSSProperties, KeyboardEvent } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { inOrder } from "../in-order.ts";
import { textOf } from "../messages.ts";
import type { GallerySection, GalleryShape } from "../ribbon/layout.ts";
import styles from "./gallery.module.css";

interface GalleryProps extends Styled, GalleryShape {
  readonly label: string;
  readonly sections: readonly GallerySection[];
  readonly selected?: string;
  readonly disabled?: boolean;
  readonly onPick: (id: string) => void;
  /** Called after a double click or Enter. This is for galleries in which a click only selects an item. */
  readonly onConfirm?: (id: string) => void;
}

/** The nearest item above or below. It is found by its position, since the last row of a section may be shorter. */
function cellInNextRow(cells: readonly HTMLElement[], from: HTMLElement, direction: 1 | -1): HTMLElement | undefined {
  const { top, left } = from.getBoundingClientRect();
  return cells
    .map((cell) => ({ cell, box: cell.getBoundingClientRect() }))
    .map(({ cell, box }) => ({ cell, ahead: (box.top - top) * direction, aside: Math.abs(box.left - left) }))
    .filter(({ ahead }) => ahead > 1)
    .sort((a, b) => a.ahead - b.ahead || a.aside - b.aside)[0]?.cell;
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const cells = [...event.currentTarget.querySelectorAll<HTMLElement>("[role=option]")];
  const index = cells.findIndex((cell) => cell.matches(":focus"));
  const from = cells[index];
  if (!from) return;
  const moves: Record<string, () => HTMLElement | undefined> = {
    ArrowLeft: () => cells[index - 1],
    ArrowRight: () => cells[index + 1],
    ArrowUp: () => cellInNextRow(cells, from, -1),
    ArrowDown: () => cellInNextRow(cells, from, 1),
    Home: () => cells[0],
    End: () => cells.at(-1),
  };
  const move = moves[event.key];
  if (!move) return;
  event.preventDefault();
  move()?.focus();
}

/** A grid of pictures to choose from. The arrow keys move within it. */
export function Gallery(props: GalleryProps) {
  const {
    label,
    sections,
    selected,
    disabled,
    onPick,
    onConfirm,
    columns,
    itemWidth,
    itemHeight,
    captions,
    className,
    ...rest
  } = props;
  const all = sections.flatMap((section) => section.items);
  const chosen = all.find((item) => item.id === selected);
  const grid: CSSProperties = { gridTemplateColumns: `repeat(${columns}, ${itemWidth}px)` };

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    moveFocus(event);
    const id = document.activeElement?.getAttribute("data-item");
    if (!onConfirm || !id) return;
    // For other items, Enter has the same effect as a click.
    if (event.key === "Enter" && id === selected) {
      event.preventDefault();
      onConfirm(id);
    } else if (event.defaultPrevented) onPick(id);
  }

  const drawSection = ({ title, items }: GallerySection) =>
    items.length > 0 && (
      // biome-ignore lint/a11y/useSemanticElements: a listbox holds groups, not fieldsets
      <div role="group" aria-label={title && textOf(title)} className={styles.grid} style={grid}>
        {title && (
          <div aria-hidden className={styles.title}>
            {textOf(title)}
          </div>
        )}
        {items.map((item) => (
          <button
            key={item.id}
            type="button"
            role="option"
            aria-selected={item === chosen}
            aria-label={textOf(item.label)}
            title={textOf(item.label)}
            tabIndex={item === (chosen ?? all[0]) ? 0 : -1}
            disabled={disabled}
            className={styles.cell}
            data-item={item.id}
            onClick={() => onPick(item.id)}
            onDoubleClick={() => onConfirm?.(item.id)}
          >
            <span className={styles.preview} style={{ height: itemHeight }}>
              {item.preview}
            </span>
            {captions && <span className={styles.caption}>{textOf(item.label)}</span>}
          </button>
        ))}
      </div>
    );

  return (
    <div
      role="listbox"
      aria-label={label}
      className={classNames(styles.gallery, className)}
      onKeyDown={onKeyDown}
      {...rest}
    >
      {inOrder(sections.map(drawSection))}
    </div>
  );
}
