/**
 * Keeps the contents of a panel tab alive, since a frame loses all that was entered in it as soon as it leaves the
 * document. Such contents are rendered in an element of their own, outside all screens. The element is moved into the
 * panel while the tab is shown, and out of sight otherwise. It is removed when the tab is closed.
 */
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { create } from "zustand";
import styles from "./panel.module.css";
import { getPanel, usePanels } from "./panel-state.ts";

interface Owner {
  readonly threadId: string;
  readonly tabId: string;
}

interface Lasting extends Owner {
  readonly home: HTMLElement;
  readonly content: ReactNode;
}

const useLasting = create<readonly Lasting[]>(() => []);

function find({ threadId, tabId }: Owner): Lasting | undefined {
  return useLasting.getState().find((lasting) => lasting.threadId === threadId && lasting.tabId === tabId);
}

function forgetClosed(): void {
  const before = useLasting.getState();
  const left = before.filter(({ threadId, tabId }) => getPanel(threadId).previewTabs.some(({ id }) => id === tabId));
  if (left.length < before.length) useLasting.setState(left, true);
}

/**
 * Moves the element with `moveBefore`, which alone keeps the frames in it as they are. Browsers from before 2025 lack
 * it.
 */
function moveInto(place: HTMLElement, home: HTMLElement): void {
  if (home.isConnected && "moveBefore" in place) place.moveBefore(home, null);
  else place.append(home);
}

interface LastingContentProps extends Owner {
  readonly children: ReactNode;
}

/** The place in a preview tab where such contents are shown. */
export function LastingContent({ threadId, tabId, children }: LastingContentProps) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const lasting = find({ threadId, tabId });
    const home = lasting?.home ?? document.createElement("div");
    home.className = styles.lasting ?? "";
    home.removeAttribute("style");
    if (place.current) moveInto(place.current, home);
    if (!lasting) useLasting.setState((all) => [...all, { threadId, tabId, home, content: null }], true);
    return () => {
      const outOfSight = document.querySelector<HTMLElement>(`.${styles.outOfSight}`);
      if (!outOfSight || !find({ threadId, tabId })) return;
      const { width, height } = home.getBoundingClientRect();
      Object.assign(home.style, { width: `${width}px`, height: `${height}px` });
      moveInto(outOfSight, home);
    };
  }, [threadId, tabId]);
  useLayoutEffect(() => {
    const lasting = find({ threadId, tabId });
    if (!lasting) return;
    useLasting.setState((all) => all.map((each) => (each === lasting ? { ...each, content: children } : each)), true);
  }, [threadId, tabId, children]);
  return <div ref={place} className={styles.tabContent} />;
}

/** Renders the contents of all such tabs. It is mounted outside all screens while someone is signed in. */
export function LastingContents() {
  const all = useLasting();
  useLayoutEffect(() => {
    const stop = usePanels.subscribe(forgetClosed);
    return () => {
      stop();
      useLasting.setState([], true);
    };
  }, []);
  return (
    <>
      <div className={styles.outOfSight} inert />
      {all.map(({ threadId, tabId, home, content }) => createPortal(content, home, `${threadId} ${tabId}`))}
    </>
  );
}
