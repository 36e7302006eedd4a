/** The bar for finding and replacing. It is in a corner of the stage, so that the slide stays visible and editable. */
import { type KeyboardEvent, type MouseEvent, useEffect, useRef } from "react";
import { useStore } from "zustand";
import { Button, Checkbox, IconButton, isComposing, keepFocus, TextInput } from "../../../ui-kit/index.ts";
import { canEditSlide, reportFailure, useEditor } from "../../editor/index.ts";
import { typing } from "../typing.ts";
import styles from "./find-bar.module.css";
import { findNext, refreshMatches, replaceAll, replaceOne, search } from "./search.ts";
import { t } from "./texts.ts";

/**
 * The queue of search steps. Each waits for the one before, since a second press could otherwise replace text that has
 * already changed.
 */
let steps: Promise<unknown> = Promise.resolve();

function queue(step: () => Promise<void>): void {
  steps = steps.then(step).catch(reportFailure);
}

function close(): void {
  search.setState({ mode: null });
  typing.getState().open?.focus();
}

function onKeys(enter: (event: KeyboardEvent) => Promise<void>) {
  return (event: KeyboardEvent) => {
    if (isComposing(event.nativeEvent) || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    if (event.key === "Escape") close();
    else queue(() => enter(event));
  };
}

/**
 * Keeps the focus in the bar when one of its buttons is pressed. After replacing all matches, the button is gone, but
 * Escape must still close the bar.
 */
function keepKeysInBar(event: MouseEvent<HTMLElement>): void {
  const bar = event.currentTarget;
  keepFocus(event);
  if (event.defaultPrevented && !bar.contains(document.activeElement)) bar.querySelector("input")?.focus();
}

export function FindBar() {
  const isOpen = useStore(search, ({ mode }) => mode !== null);
  return useEditor(canEditSlide) && isOpen ? <OpenBar /> : null;
}

function OpenBar() {
  const { mode, requests, find, replace, matchCase, matches, index } = useStore(search);
  const version = useEditor(({ documentKey, revision }) => `${documentKey}/${revision}`);
  const bar = useRef<HTMLElement>(null);
  useEffect(() => void (requests && bar.current?.querySelector("input")?.select()), [requests]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are the reasons to search again
  useEffect(() => void refreshMatches().catch(reportFailure), [find, matchCase, version]);
  const none = matches.length === 0;
  const count = none
    ? t.noMatches()
    : index < 0
      ? t.count({ count: matches.length })
      : `${index + 1} / ${matches.length}`;
  return (
    <search
      ref={bar}
      className={styles.bar}
      aria-label={t.findAndReplace()}
      data-density="compact"
      onMouseDown={keepKeysInBar}
    >
      <TextInput
        aria-label={t.findWhat()}
        placeholder={t.findWhat()}
        value={find}
        onValueChange={(text) => search.setState({ find: text })}
        onKeyDown={onKeys(({ shiftKey }) => findNext(shiftKey ? -1 : 1))}
      />
      <div className={styles.controls}>
        <span className={styles.count} aria-live="polite">
          {find && count}
        </span>
        <IconButton
          size="sm"
          icon="chevronUp"
          label={t.previous()}
          disabled={none}
          onClick={() => queue(() => findNext(-1))}
        />
        <IconButton
          size="sm"
          icon="chevronDown"
          label={t.next()}
          disabled={none}
          onClick={() => queue(() => findNext(1))}
        />
        <IconButton size="sm" icon="close" label={t.close()} onClick={close} />
      </div>
      {mode === "replace" && (
        <>
          <TextInput
            aria-label={t.replaceWith()}
            placeholder={t.replaceWith()}
            value={replace}
            onValueChange={(text) => search.setState({ replace: text })}
            onKeyDown={onKeys(replaceOne)}
          />
          <div className={styles.controls}>
            <Button disabled={none} onClick={() => queue(replaceOne)}>
              {t.replace()}
            </Button>
            <Button disabled={none} onClick={() => queue(replaceAll)}>
              {t.replaceAll()}
            </Button>
          </div>
        </>
      )}
      <Checkbox
        label={t.matchCase()}
        checked={matchCase}
        onChange={(checked) => search.setState({ matchCase: checked })}
      />
    </search>
  );
}
