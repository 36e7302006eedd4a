import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { create } from "zustand";
import { type Command, CommandProvider, classNames } from "../../ui-kit/index.ts";
import styles from "./panel.module.css";
import { PANEL, type PanelTab, pickTabAfterClose } from "./panel-tab.ts";
import { TabStrip } from "./tab-strip.tsx";
import { t } from "./texts.ts";

interface TabbedPanelProps {
  readonly tabs: readonly PanelTab[];
  readonly activeId: string | undefined;
  /** Buttons after the tabs. */
  readonly actions: ReactNode;
  /** Is called when the last tab was closed. */
  readonly onEmpty?: () => void;
  readonly className?: string | undefined;
  /** The panel's width in pixels. Without it, the panel fills the page. */
  readonly width?: number | undefined;
}

const HEADER_BUTTONS_PX = 64;

/**
 * Keeps toasts away from the panel, because an editor or web page in it would be hidden by a toast that touches it.
 * They appear to its left, or on its header if the panel fills the page.
 */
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

/** The tabs whose contents are rendered: the active one, and those that continue in the background. */
function useLiveTabs(tabs: readonly PanelTab[], activeId: string | undefined): PanelTab[] {
  const [shown, setShown] = useState<readonly string[]>([]);
  if (activeId && !shown.includes(activeId)) setShown([...shown, activeId]);
  return tabs.filter(({ id, goesOn }) => id === activeId || (goesOn && shown.includes(id)));
}

const useFrontTab = create<PanelTab | undefined>(() => undefined);

/** Closes the tab in front. Editors receive the keyboard shortcut themselves, and ask for this as well. */
export function closeFrontTab(): void {
  useFrontTab.getState()?.close?.();
}

const COMMANDS: readonly Command<PanelTab | undefined>[] = [
  {
    id: "panel.closeTab",
    label: t.closeFrontTab,
    keys: ["Mod+W"],
    enabled: (front) => front?.close !== undefined,
    run: closeFrontTab,
  },
];

/** Shows the active tab. When that was closed, it activates a neighbour. */
export function TabbedPanel({ tabs, activeId, actions, onEmpty, className, width }: TabbedPanelProps) {
  const active = tabs.find(({ id }) => id === activeId);
  const last = useRef({ tabs, activeId });
  useEffect(() => {
    if (active) last.current = { tabs, activeId };
    else (pickTabAfterClose(last.current.tabs, last.current.activeId, tabs)?.activate ?? onEmpty)?.();
  });
  useEffect(() => {
    useFrontTab.setState(active, true);
    return () => useFrontTab.setState(undefined, true);
  }, [active]);
  const live = useLiveTabs(tabs, active?.id);
  useToastsAside(width);
  if (!active) return null;
  return (
    <section
      {...{ [PANEL]: "" }}
      aria-label={t.tabs()}
      className={classNames(styles.panel, className)}
      style={{ width }}
    >
      <div className={styles.header}>
        <CommandProvider source={useFrontTab} commands={COMMANDS}>
          <TabStrip tabs={tabs} activeId={active.id} />
        </CommandProvider>
        {active.actions?.()}
        {actions}
      </div>
      <div className={styles.content}>
        {live.map(({ id, content }) => (
          <div key={id} hidden={id !== active.id} className={styles.tabContent}>
            {content()}
          </div>
        ))}
      </div>
    </section>
  );
}
