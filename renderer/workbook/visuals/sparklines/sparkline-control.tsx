import type { KeyboardEvent, ReactNode, SyntheticEvent } from "react";
import { isComposing, Tooltip } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";

interface Props {
  /** The address of the cell. */
  readonly cell: string;
  readonly source: string;
  readonly children: ReactNode;
  readonly onSelect: () => void;
  readonly onOpenEditor: () => void;
  /** Removes the group of sparklines. */
  readonly onRemove: () => void;
}

const keepFromGrid = (event: SyntheticEvent) => event.stopPropagation();

export function SparklineControl({ cell, source, children, onSelect, onOpenEditor, onRemove }: Props) {
  const label = `${t.appGroupSparklines()} ${cell}`;
  function press(event: KeyboardEvent): void {
    event.stopPropagation();
    if (isComposing(event.nativeEvent)) return;
    if (event.key === "Enter" || event.key === " ") onOpenEditor();
    else if (event.key === "Delete" || event.key === "Backspace") onRemove();
    else return;
    event.preventDefault();
  }
  const control = (
    // biome-ignore lint/a11y/useSemanticElements: it holds a picture as large as the cell
    <div
      className="sparkline-control"
      role="button"
      tabIndex={0}
      aria-label={label}
      onPointerDown={keepFromGrid}
      onClick={(event) => {
        event.stopPropagation();
        onSelect();
        event.currentTarget.focus();
      }}
      onDoubleClick={(event) => {
        event.stopPropagation();
        onOpenEditor();
      }}
      onContextMenu={(event) => {
        event.preventDefault();
        event.stopPropagation();
        onOpenEditor();
      }}
      onKeyDown={press}
    >
      {children}
    </div>
  );
  return <Tooltip content={`${label} · ${source}`}>{control}</Tooltip>;
}
