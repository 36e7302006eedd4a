import type { KeyboardEvent, WheelEvent } from "react";
import { IconButton } from "../../ui-kit/index.ts";
import { keepDocumentFocus } from "../desktop/index.ts";
import styles from "./panel.module.css";
import type { PanelTab } from "./panel-tab.ts";
import { t } from "./texts.ts";

/** Scrolls a tab into view, now and whenever the strip's width changes. */
function keepInSight(tab: HTMLElement | null) {
  if (!tab?.parentElement) return;
  const observer = new ResizeObserver(() => tab.scrollIntoView({ inline: "nearest", block: "nearest" }));
  observer.observe(tab.parentElement);
  return () => observer.disconnect();
}

/** Scrolls the strip sideways with the vertical wheel. It has no scroll bar, and most mice have no other wheel. */
function scrollSideways({ currentTarget, deltaX, deltaY }: WheelEvent<HTMLElement>): void {
  if (Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollLeft += deltaY;
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const item = event.currentTarget.parentElement;
  const next = { ArrowLeft: item?.previousElementSibling, ArrowRight: item?.nextElementSibling }[event.key];
  next?.querySelector("button")?.focus();
}

/**
 * The panel's tabs. They are a list of buttons and not a `tablist`, because its tabs couldn't contain a button for
 * closing.
 */
export function TabStrip({ tabs, activeId }: { readonly tabs: readonly PanelTab[]; readonly activeId: string }) {
  return (
    <ul aria-label={t.tabs()} className={styles.strip} onWheel={scrollSideways} onMouseDown={keepDocumentFocus}>
      {tabs.map(({ id, title, hint, icon, dirty, activate, close }) => (
        <li
          key={id}
          ref={id === activeId ? keepInSight : undefined}
          className={styles.tab}
          data-active={id === activeId}
        >
          <button
            type="button"
            title={hint ?? title}
            aria-current={id === activeId}
            onClick={() => id === activeId || activate()}
            onAuxClick={({ button }) => button === 1 && close?.()}
            onKeyDown={moveFocus}
          >
            {icon}
            <span>{title}</span>
          </button>
          {dirty && <span role="img" aria-label={t.unsaved()} title={t.unsaved()} className={styles.dirty} />}
          {close && (
            <IconButton
              icon="close"
              size="xs"
              label={t.closeTab({ title })}
              title={t.closeTab({ title })}
              onClick={close}
            />
          )}
        </li>
      ))}
    </ul>
  );
}
