import { useState } from "react";
import { Button, Popover } from "../../ui-kit/index.ts";
import type { Heading } from "./headings.ts";
import styles from "./markdown.module.css";
import { t } from "./texts.ts";

const INDENT = 14;
/** The distance from the top at which a heading counts as the current one. */
const READING_LINE = 48;

interface ContentsProps {
  readonly headings: readonly Heading[];
  readonly scroller: HTMLElement;
}

/** Scrolls only the list itself. It has its height when the pop-up has been positioned. */
function centreInList(entry: HTMLElement | null) {
  const list = entry?.parentElement;
  if (!list) return;
  const observer = new ResizeObserver(() => list.scrollTo(0, entry.offsetTop - list.clientHeight / 2));
  observer.observe(list);
  return () => observer.disconnect();
}

function Entries({ headings, scroller, close }: ContentsProps & { readonly close: () => void }) {
  const elementOf = ({ id }: Heading) => scroller.querySelector(`#${CSS.escape(id)}`);
  const [current] = useState(() => {
    const line = scroller.getBoundingClientRect().top + READING_LINE;
    return headings.findLast((heading) => (elementOf(heading)?.getBoundingClientRect().top ?? line) < line);
  });
  const topLevel = Math.min(...new Set(headings.map(({ level }) => level)));
  return headings.map((heading) => (
    <button
      key={heading.id}
      ref={heading === current ? centreInList : undefined}
      type="button"
      aria-current={heading === current ? "location" : undefined}
      style={{ paddingLeft: 8 + (heading.level - topLevel) * INDENT }}
      onClick={() => {
        close();
        elementOf(heading)?.scrollIntoView();
        scroller.focus({ preventScroll: true });
      }}
    >
      {heading.text}
    </button>
  ));
}

export function Contents(props: ContentsProps) {
  const trigger = (
    <Button variant="ghost" icon="list" data-density="compact">
      {t.contents()}
    </Button>
  );
  return (
    <Popover label={t.contents()} trigger={trigger} align="end" className={styles.contents}>
      {(close) => <Entries {...props} close={close} />}
    </Popover>
  );
}
