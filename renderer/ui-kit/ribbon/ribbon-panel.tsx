import { useLayoutEffect, useRef, useState } from "react";
import { useCommandState } from "../commands/command-provider.tsx";
import type { RibbonTab } from "./layout.ts";
import styles from "./ribbon.module.css";
import { type Fit, Group } from "./ribbon-group.tsx";

/** Each step gives up a little more room, from the right: first every group tightens, then one after another folds. */
function fitAt(steps: number, index: number, count: number): Fit {
  const fromRight = count - index;
  return steps >= count + fromRight ? "folded" : steps >= fromRight ? "tight" : "full";
}

export function RibbonPanel<State>({ tab }: { readonly tab: RibbonTab<State> }) {
  const groups = useCommandState((state: State) => tab.groups.filter((group) => !group.hidden?.(state)));
  const frame = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [steps, setSteps] = useState(0);
  /** How wide the groups were at each step that was too wide, so that a growing window knows when to go back. */
  const needed = useRef<number[]>([]);

  useLayoutEffect(() => {
    function measure() {
      if (!frame.current || !content.current) return;
      const room = frame.current.clientWidth;
      const width = content.current.offsetWidth;
      if (width > room && steps < 2 * groups.length) {
        needed.current[steps] = width;
        setSteps(steps + 1);
      } else {
        // Past the step just before, too: a small group is wider when it is folded.
        const back = needed.current.findIndex((width) => width <= room);
        if (back >= 0 && back < steps) setSteps(back);
      }
    }
    measure();
    const observer = new ResizeObserver(measure);
    for (const element of [frame.current, content.current]) if (element) observer.observe(element);
    return () => observer.disconnect();
  }, [steps, groups]);

  return (
    <div ref={frame} className={styles.frame} data-overfull={steps === 2 * groups.length ? "" : undefined}>
      <div ref={content} className={styles.groups}>
        {groups.map((group, index) => (
          <Group key={group.id} group={group} fit={fitAt(steps, index, groups.length)} />
        ))}
      </div>
    </div>
  );
}
