import { useLayoutEffect, useRef, useState } from "react";

/** The states of the toolbar, from one with all names to one with only the buttons. */
const STATES = ["regular", "expert-icon", "icons", "tight"] as const;
type ToolbarState = (typeof STATES)[number];

/**
 * Hides names step by step until the toolbar fits. When its width or `dependency` changes, it begins again with all
 * names. All steps are done before the browser paints.
 */
export function useToolbarCompaction(dependency: string) {
  const toolbarRef = useRef<HTMLDivElement>(null);
  const [state, setState] = useState<ToolbarState>("regular");
  const measured = useRef({ width: 0, dependency });

  useLayoutEffect(() => {
    const toolbar = toolbarRef.current;
    if (!toolbar) return;
    function measure(bar: HTMLElement) {
      const { clientWidth: width, scrollWidth } = bar;
      if (width === 0) return;
      const isNew = width !== measured.current.width || dependency !== measured.current.dependency;
      measured.current = { width, dependency };
      if (isNew && state !== "regular") setState("regular");
      else if (scrollWidth > width + 1) setState(STATES[STATES.indexOf(state) + 1] ?? state);
    }
    measure(toolbar);
    let frame = 0;
    const observer = new ResizeObserver(() => {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        measure(toolbar);
      });
    });
    for (const element of [toolbar, ...toolbar.children]) observer.observe(element);
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
    };
  }, [state, dependency]);

  return { toolbarRef, state };
}
