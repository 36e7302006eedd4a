import { Fragment, type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { classNames } from "../../ui-kit/index.ts";
import styles from "./panel.module.css";
import { type PanelTab, pickTabAfterClose } from "./panel-tab.ts";
import { TabStrip } from "./tab-strip.tsx";
import { t } from "./texts.ts";

interface TabbedPanelProps {
  readonly tabs: readonly PanelTab[];
  readonly activeId: string | undefined;
  /** After the tabs. */
  readonly actions: ReactNode;
  /** The last tab has gone. */
  readonly onEmpty?: () => void;
  readonly className?: string | undefined;
  /** Without one it fills the page. */
  readonly width?: number | undefined;
}

const HEADER_BUTTONS_PX = 64;

/** A view over the panel yields to a toast that touches it. So toasts stand left of the panel, or else on its header. */
function useToastsAside(width: number | undefined): void {
  useLayoutEffect(() => {
    const { style } = document.documentElement;
    style.setProperty("--ui-toast-clearance", `${width ?? HEADER_BUTTONS_PX}px`);
    if (width === undefined) style.setProperty("--ui-toast-top", "2px");
    return () => {
      style.removeProperty("--ui-toast-clearance");
      style.removeProperty("--ui-toast-top");
    };
  }, [width]);
}

/** Only the active tab's content is drawn. When that tab goes, a neighbour is activated. */
export function TabbedPanel({ tabs, activeId, actions, onEmpty, className, width }: TabbedPanelProps) {
  const active = tabs.find(({ id }) => id === activeId);
  const last = useRef({ tabs, activeId });
  useEffect(() => {
    if (active) last.current = { tabs, activeId };
    else (pickTabAfterClose(last.current.tabs, last.current.activeId, tabs)?.activate ?? onEmpty)?.();
  });
  useToastsAside(width);
  if (!active) return null;
  return (
    <section aria-label={t.tabs()} className={classNames(styles.panel, className)} style={{ width }}>
      <div className={styles.header}>
        <TabStrip tabs={tabs} activeId={active.id} />
        {actions}
      </div>
      <div className={styles.content}>
        <Fragment key={active.id}>{active.content()}</Fragment>
      </div>
    </section>
  );
}
