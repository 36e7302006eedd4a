/** The show, laid over the editor, which stays as it is beneath. */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import type { AudienceDirection, AudienceWish } from "../../../pptx-runtime/contract/index.ts";
import { clamp } from "../../../shared/index.ts";
import { api, goToSlide, placeOf, reportFailure, useEditor } from "../editor/index.ts";
import { running } from "./commands.ts";
import { Conductor } from "./conductor.ts";
import { Controls } from "./controls.tsx";
import { useShowKeys } from "./keys.ts";
import { LiveProjection, type PointerTool } from "./live-projection.tsx";
import { PresenterView } from "./presenter-view.tsx";
import { screen } from "./screen.ts";
import { type PresentationMode, usePresentationSession } from "./session.ts";
import styles from "./show.module.css";
import { t } from "./texts.ts";

/** Ends the show. The editor goes on with the last slide, where somebody may just have noticed something. */
function exit(): void {
  const { shown } = screen.getState();
  running.setState({ show: null });
  const index = placeOf(shown?.position.slideId);
  if (index >= 0) goToSlide(index);
}

export function SlideShow() {
  const { show } = useStore(running);
  return show && <RunningShow {...show} />;
}

function RunningShow({ mode, firstId }: { readonly mode: PresentationMode; readonly firstId: string }) {
  const { ready, hasAudience, error } = usePresentationSession(mode, exit);
  const [conductor] = useState(() => new Conductor(exit));
  const [tool, setTool] = useState<PointerTool>("arrow");
  const toggleTool = (chosen: PointerTool) => setTool(tool === chosen ? "arrow" : chosen);
  const slides = useEditor((state) => state.slides);
  const root = useTakeOver(ready);

  useEffect(() => () => conductor.dispose(), [conductor]);
  useEffect(() => {
    if (ready) conductor.load(slides, firstId);
  }, [conductor, ready, slides, firstId]);
  useEffect(() => {
    if (!error) return;
    reportFailure(error);
    exit();
  }, [error]);

  // With the pen or the laser in hand, Escape only puts that away.
  const leave = () => (tool === "arrow" ? exit() : setTool("arrow"));
  const go = (direction: AudienceDirection) =>
    ({ next: conductor.next, prev: conductor.previous, exit: leave })[direction]();
  const onAudienceNav = useEffectEvent((wish: AudienceWish) => typeof wish === "string" && go(wish));
  useEffect(() => api.onAudienceNav(onAudienceNav), []);
  const others = {
    home: conductor.first,
    end: conductor.last,
    b: conductor.toggleBlack,
    ".": conductor.toggleBlack,
    w: conductor.toggleWhite,
    ",": conductor.toggleWhite,
    e: conductor.erase,
    l: () => toggleTool("laser"),
    d: () => toggleTool("pen"),
    "mod+a": () => setTool("arrow"),
    "mod+l": () => setTool("laser"),
  };
  // The main process takes Ctrl+P, and sends it as a command.
  useEffect(() => api.onMenuCommand((name) => name === "print" && setTool("pen")), []);
  useShowKeys({
    go,
    others,
    goTo: (slideNumber) => conductor.goTo(clamp(slideNumber, 1, slides.length) - 1),
  });

  const live = (
    <>
      <LiveProjection conductor={conductor} tool={tool} />
      <Controls conductor={conductor} tool={tool} toggleTool={toggleTool} />
    </>
  );
  return (
    <div ref={root} className={styles.show} role="dialog" aria-modal aria-label={t.show()} tabIndex={-1} data-ui-dialog>
      {ready && (mode === "presenter" ? <PresenterView hasAudience={hasAudience}>{live}</PresenterView> : live)}
    </div>
  );
}

/**
 * Gives the show the focus, and the editor beneath no input, until the show ends. What had the focus before may be gone
 * by then, as a text is when the show ends on another slide. So the show's own element is focused first, and the stage
 * takes the focus over from that.
 */
function useTakeOver(isReady: boolean) {
  const root = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const focused = document.activeElement;
    const show = root.current;
    const editor = show?.previousElementSibling;
    editor?.toggleAttribute("inert", true);
    show?.focus();
    return () => {
      editor?.removeAttribute("inert");
      show?.focus();
      if (focused instanceof HTMLElement) focused.focus();
    };
  }, []);
  // While the window goes to the full screen, the window around this page may take the focus, and with it the keys.
  useEffect(() => {
    if (!isReady) return;
    if (!document.hasFocus()) window.focus();
    if (!root.current?.contains(document.activeElement)) root.current?.focus();
  }, [isReady]);
  return root;
}
