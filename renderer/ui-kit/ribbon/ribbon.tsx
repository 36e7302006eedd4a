import { Tabs } from "@base-ui/react/tabs";
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { classNames, type Styled } from "../class-names.ts";
import type { Command, MenuItems } from "../commands/command.ts";
import { CommandButton } from "../commands/command-button.tsx";
import { useCommandState } from "../commands/command-provider.tsx";
import { keepFocus } from "../focus.ts";
import { Icon } from "../icons/icon.tsx";
import tabStyles from "../layout/tabs.module.css";
import { textOf } from "../messages.ts";
import { Menu } from "../overlays/menu.tsx";
import { t } from "../texts.ts";
import type { RibbonTab } from "./layout.ts";
import styles from "./ribbon.module.css";
import { type Fit, Group } from "./ribbon-group.tsx";

interface RibbonProps<State> extends Styled {
  readonly tabs: readonly RibbonTab<State>[];
  readonly fileMenu?: MenuItems<State>;
  readonly quickCommands?: readonly Command<State>[];
  readonly trailing?: ReactNode;
  /** The id of the active tab, for a page that controls it. If this tab isn't visible, the first one is shown. */
  readonly activeTab?: string;
  readonly onTabChange?: (id: string) => void;
}

export function Ribbon<State>({
  tabs,
  fileMenu,
  quickCommands,
  trailing,
  activeTab,
  onTabChange,
  className,
  ...rest
}: RibbonProps<State>) {
  const present = useCommandState((state: State) => tabs.filter((tab) => tab.when?.(state) ?? true));
  const [chosen, setChosen] = useState<string>();
  const active = present.find((tab) => tab.id === (activeTab ?? chosen)) ?? present[0];
  const strip = useRef<HTMLDivElement>(null);
  // The tab for the selected object is the last one. In a narrow window, it is scrolled into view.
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each tab
  useLayoutEffect(() => {
    if (!strip.current) return undefined;
    const observer = new ResizeObserver(([entry]) =>
      entry?.target.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest", inline: "nearest" }),
    );
    observer.observe(strip.current);
    return () => observer.disconnect();
  }, [active?.id]);
  const fileButton = (
    <button type="button" className={styles.file}>
      <Icon name="menu" />
      {t.file()}
    </button>
  );
  return (
    <Tabs.Root
      render={<section aria-label={t.ribbon()} />}
      value={active?.id ?? null}
      onValueChange={(id: string) => {
        setChosen(id);
        onTabChange?.(id);
      }}
      className={classNames(styles.ribbon, className)}
      data-density="compact"
      data-ui-chrome=""
      onMouseDown={keepFocus}
      {...rest}
    >
      <div className={styles.strip}>
        {fileMenu && <Menu trigger={fileButton} items={fileMenu} className={styles.fileMenu} />}
        {quickCommands && (
          <div className={styles.quick}>
            {quickCommands.map((command) => (
              <CommandButton key={command.id} command={command} size="icon" />
            ))}
          </div>
        )}
        <Tabs.List ref={strip} activateOnFocus className={styles.tabs}>
          {present.map((tab) => (
            <Tabs.Tab key={tab.id} value={tab.id} className={tabStyles.tab} data-contextual={tab.when && ""}>
              {textOf(tab.label)}
            </Tabs.Tab>
          ))}
        </Tabs.List>
        <div className={styles.trailing}>{trailing}</div>
      </div>
      {active && (
        <Tabs.Panel key={active.id} value={active.id} tabIndex={-1} className={styles.panel}>
          <RibbonPanel tab={active} />
        </Tabs.Panel>
      )}
    </Tabs.Root>
  );
}

/**
 * The appearance of a group after this number of steps, each of which saves some space. From right to left, all groups
 * first become tight, and then folded.
 */
function fitAt(steps: number, index: number, count: number): Fit {
  const fromRight = count - index;
  return steps >= count + fromRight ? "folded" : steps >= fromRight ? "tight" : "full";
}

function RibbonPanel<State>({ tab }: { readonly tab: RibbonTab<State> }) {
  const groups = useCommandState((state: State) => tab.groups.filter((group) => !group.hidden?.(state)));
  const frame = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [steps, setSteps] = useState(0);
  /**
   * The width of the groups at each step that was too wide. If the window grows, this decides which step is used again.
   */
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
        // All earlier steps are checked, since a small group can be wider when it is folded.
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
