/**
 * Lays out the conversation and its panel: side by side, or with the panel on top where the window is too narrow for
 * both.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { z } from "zod";
import { create } from "zustand";
import { clamp } from "../../../shared/index.ts";
import type { SurfaceBounds } from "../../../shared/surfaces/index.ts";
import { type Command, CommandProvider, IconButton, Splitter } from "../../ui-kit/index.ts";
import { storedState } from "../base/index.ts";
import { returnFocusToDocument } from "../desktop/index.ts";
import styles from "./panel.module.css";
import { changePanel, setRightPanelMode, usePanel } from "./panel-state.ts";
import type { PanelTab } from "./panel-tab.ts";
import { TabbedPanel } from "./tabbed-panel.tsx";
import { t } from "./texts.ts";

/** These two widths together fit into a window of 800 pixels. */
const MIN_CONVERSATION_PX = 320;
const MIN_PANEL_PX = 400;
const FIXED_PANE_PX = 264;

/**
 * The panel's width as a share of the room, so that it follows the window. Editors begin with a wider panel than
 * previews.
 */
const FIRST_SHARES = { editor: 0.68, preview: 0.54 };
const useShares = storedState(
  "quorvel:right-panel-shares",
  z.object({ editor: z.number(), preview: z.number() }),
  FIRST_SHARES,
);

/** Where an editor would be placed if it were opened now. Absent while no conversation is on screen. */
export function likelyEditorBounds(): SurfaceBounds | undefined {
  const layout = document.querySelector(`.${styles.layout}`);
  if (!layout) return undefined;
  const { right, bottom, top, width: room } = layout.getBoundingClientRect();
  const width = clamp(Math.round(room * useShares.getState().editor), MIN_PANEL_PX, room);
  const y = top + Number.parseFloat(getComputedStyle(layout).getPropertyValue("--header"));
  return { x: right - width, y, width, height: Math.max(0, bottom - y) };
}

const useFullScreen = create(() => false);
const exitFullScreen = () => useFullScreen.setState(false);

let isCovered = false;

/** Whether the panel covers the conversation, as in full screen and in narrow windows. */
export function isConversationCovered(): boolean {
  return isCovered;
}

/** Makes the conversation visible by leaving full screen. Returns false if the window is too narrow for that. */
export function uncoverConversation(): boolean {
  if (isCovered && !useFullScreen.getState()) return false;
  exitFullScreen();
  return true;
}

const FULL_SCREEN_COMMANDS: readonly Command<boolean>[] = [
  {
    id: "panel.exitFullScreen",
    label: t.exitFullScreen,
    keys: ["Escape"],
    enabled: (isOn) => isOn,
    run: exitFullScreen,
  },
];

interface PanelLayoutProps {
  readonly threadId: string;
  /** The person works in another thread, to which the panel belongs. */
  readonly isAside: boolean;
  readonly tabs: readonly PanelTab[];
  readonly activeId: string | undefined;
  /**
   * Renders the narrow pane beside the conversation. It is called only when the pane fits, or the person has opened it.
   */
  readonly fixedPane: () => ReactNode;
  /** Renders the conversation. While the panel is closed but has tabs, `showPanel` is the button that opens it. */
  readonly children: (showPanel: ReactNode) => ReactNode;
}

function useWidth() {
  const ref = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const measure = () => setWidth(ref.current?.clientWidth ?? 0);
    const observer = new ResizeObserver(measure);
    if (ref.current) observer.observe(ref.current);
    measure();
    return () => observer.disconnect();
  }, []);
  return [ref, width] as const;
}

/** Marks the document as full screen, which hides the sidebar. */
export function usePreviewFullscreenMarker(isOn: boolean): void {
  useLayoutEffect(() => {
    if (!isOn) return;
    document.body.dataset.previewFullscreen = "true";
    return () => void delete document.body.dataset.previewFullscreen;
  }, [isOn]);
}

export function PanelLayout({ threadId, isAside, tabs, activeId, fixedPane, children }: PanelLayoutProps) {
  const [ref, room] = useWidth();
  const { rightPanelMode, userInitiated, fixedRightPanel, taskPanelOrigin } = usePanel(threadId, (panel) => panel);
  const active = tabs.find(({ id }) => id === activeId);
  const kind = active?.isEditor || active?.isWide ? "editor" : "preview";
  const share = useShares((shares) => shares[kind]);
  const isFullScreen = useFullScreen();
  useLayoutEffect(() => exitFullScreen, []);

  const isCompact = room < MIN_CONVERSATION_PX + MIN_PANEL_PX;
  const isOpen = room > 0 && !isAside && rightPanelMode !== "status" && (userInitiated || !isCompact);
  const covers = isOpen && (isCompact || isFullScreen);
  const isPaneWanted = fixedRightPanel !== "none" && (fixedRightPanel === "files" || taskPanelOrigin === "user");
  // A pane that the person has opened takes its room from the panel, as long as the panel keeps its minimum width.
  const spare = room - MIN_CONVERSATION_PX;
  const max = isPaneWanted && spare - FIXED_PANE_PX >= MIN_PANEL_PX ? spare - FIXED_PANE_PX : spare;
  const width = clamp(Math.round(room * share), MIN_PANEL_PX, max);
  const hasRoomForPane = room - (isOpen ? width : 0) >= MIN_CONVERSATION_PX + FIXED_PANE_PX;

  usePreviewFullscreenMarker(covers && !isCompact);
  useLayoutEffect(() => {
    isCovered = covers;
  }, [covers]);

  function close() {
    exitFullScreen();
    setRightPanelMode(threadId, "status");
  }
  const actions = (
    <CommandProvider source={useFullScreen} commands={FULL_SCREEN_COMMANDS}>
      {!isCompact && (
        <HeaderButton
          icon={isFullScreen ? "collapse" : "expand"}
          label={isFullScreen ? t.exitFullScreen() : t.fullScreen()}
          onClick={() => {
            useFullScreen.setState(!isFullScreen);
            void returnFocusToDocument();
          }}
        />
      )}
      <HeaderButton icon="close" label={t.closePanel()} onClick={close} />
    </CommandProvider>
  );
  return (
    <div ref={ref} className={styles.layout}>
      <div className={styles.beside} inert={covers}>
        {children(!isOpen && tabs.length > 0 && <ShowPanelButton threadId={threadId} />)}
        {fixedRightPanel !== "none" && !isAside && (hasRoomForPane || isPaneWanted) && (
          <div className={styles.fixedPane} style={{ width: FIXED_PANE_PX }} data-floating={!hasRoomForPane}>
            {fixedPane()}
          </div>
        )}
      </div>
      {isOpen && !covers && (
        <Splitter
          label={t.width()}
          pane="right"
          className={styles.splitter}
          value={width}
          min={MIN_PANEL_PX}
          max={max}
          onChange={(px) => useShares.setState({ [kind]: px / room })}
          onReset={() => useShares.setState({ [kind]: FIRST_SHARES[kind] })}
        />
      )}
      {isOpen && (
        <TabbedPanel
          tabs={tabs}
          activeId={activeId}
          actions={actions}
          onEmpty={close}
          className={covers ? styles.covering : undefined}
          width={covers ? undefined : width}
        />
      )}
    </div>
  );
}

/** A button with the browser's own tooltip, since one of ours would be hidden by a web page in the panel. */
export function HeaderButton(props: Parameters<typeof IconButton>[0]) {
  return <IconButton title={props.label} {...props} />;
}

/** Opens the panel again with the tab that was shown last. */
function ShowPanelButton({ threadId }: { readonly threadId: string }) {
  const rightPanelMode = usePanel(threadId, (panel) => panel.lastMode);
  const show = () => changePanel(threadId, { rightPanelMode, userInitiated: true });
  return <IconButton icon="panelRight" label={t.showPanel()} onClick={show} />;
}
