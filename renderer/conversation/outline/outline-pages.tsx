import { type KeyboardEvent, useRef } from "react";
import { flushSync } from "react-dom";
import type { OutlinePage } from "../../../shared/conversation/index.ts";
import { MarkdownContent } from "../../rich-content/index.ts";
import { IconButton, isComposing, TextArea } from "../../ui-kit/index.ts";
import styles from "./outline.module.css";
import { t } from "./texts.ts";

const TITLE_MAX_LENGTH = 200;

interface OutlinePagesProps {
  readonly pages: readonly OutlinePage[];
  /** A key for each page, which the page keeps when it moves. */
  readonly keys: readonly number[];
  /** Without this function, the outline can't be changed. */
  readonly onRetitle: ((page: OutlinePage, title: string) => void) | undefined;
  /** Is called with the previous positions of the remaining pages, in their new order. */
  readonly onArrange: (places: readonly number[]) => void;
}

export function OutlinePages({ pages, keys, onRetitle, onArrange }: OutlinePagesProps) {
  const list = useRef<HTMLOListElement>(null);
  const places = pages.map((_, place) => place);
  const focusTitle = (place: number) => list.current?.children[place]?.querySelector("textarea")?.focus();

  function move(place: number, to: number) {
    if (to < 0 || to >= pages.length) return;
    const others = places.filter((one) => one !== place);
    onArrange([...others.slice(0, to), place, ...others.slice(to)]);
  }
  function remove(place: number) {
    flushSync(() => onArrange(places.filter((one) => one !== place)));
    focusTitle(Math.min(place, pages.length - 2));
  }
  function onTitleKey(event: KeyboardEvent, place: number) {
    if (isComposing(event.nativeEvent)) return;
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (event.key === "Enter") focusTitle(place + 1);
    else if (step && event.altKey) move(place, place + step);
    else return;
    event.preventDefault();
  }
  return (
    <ol ref={list} className={styles.pages}>
      {pages.map((page, place) => {
        const n = place + 1;
        return (
          <li key={keys[place]}>
            <span aria-hidden="true" className={styles.number}>
              {n}
            </span>
            {onRetitle ? (
              <TextArea
                label={t.titleOf({ n })}
                placeholder={t.noTitle()}
                rows={1}
                value={page.title}
                maxLength={TITLE_MAX_LENGTH}
                className={styles.title}
                onValueChange={(title) => onRetitle(page, title)}
                onKeyDown={(event) => onTitleKey(event, place)}
              />
            ) : (
              <h3 className={styles.title}>{page.title}</h3>
            )}
            {onRetitle && pages.length > 1 && (
              <span className={styles.tools}>
                <IconButton
                  icon="arrowUp"
                  size="sm"
                  label={t.moveUp({ n })}
                  disabled={place === 0}
                  onClick={() => move(place, place - 1)}
                />
                <IconButton
                  icon="arrowDown"
                  size="sm"
                  label={t.moveDown({ n })}
                  disabled={n === pages.length}
                  onClick={() => move(place, n)}
                />
                <IconButton icon="delete" size="sm" label={t.remove({ n })} onClick={() => remove(place)} />
              </span>
            )}
            {page.body && (
              <div className={styles.body}>
                <MarkdownContent content={page.body} />
              </div>
            )}
          </li>
        );
      })}
    </ol>
  );
}
