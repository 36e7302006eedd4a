import { type ReactNode, useRef, useState } from "react";
import { FloatingPanel, type PanelHeights } from "./floating-panel.tsx";
import styles from "./form.module.css";

interface PanelFieldProps {
  readonly label: string;
  /** The chosen value in words. */
  readonly text: string;
  readonly icon: (isOpen: boolean) => ReactNode;
  readonly heights: PanelHeights;
  /** The panel's width. By default it is that of the field. */
  readonly panelWidth?: number;
  /** Renders the panel. `close` also returns the focus to the field. */
  readonly children: (close: () => void, scrollableMaxHeight: number) => ReactNode;
}

/** A field whose value is picked in a panel, which a click opens. */
export function PanelField({ label, text, icon, heights, panelWidth, children }: PanelFieldProps) {
  const [isOpen, setOpen] = useState(false);
  const anchor = useRef<HTMLButtonElement>(null);
  function close() {
    setOpen(false);
    anchor.current?.focus();
  }
  return (
    <>
      <button
        ref={anchor}
        type="button"
        aria-label={`${label} ${text}`}
        aria-expanded={isOpen}
        className={styles.opener}
        onClick={() => setOpen(!isOpen)}
      >
        <span>{text}</span>
        {icon(isOpen)}
      </button>
      {isOpen && (
        <FloatingPanel
          label={label}
          anchor={anchor}
          width={panelWidth}
          heights={heights}
          onClose={() => setOpen(false)}
        >
          {(scrollableMaxHeight) => children(close, scrollableMaxHeight)}
        </FloatingPanel>
      )}
    </>
  );
}
