import { type KeyboardEvent, useState } from "react";
import { defineMessages, isComposing, Tooltip } from "../../ui-kit/index.ts";
import { goToReference } from "../panels/index.ts";
import styles from "./name-box.module.css";
import { useRibbon } from "./state.ts";

const t = defineMessages({
  appNameBoxTitle: ["名称框：输入单元格、区域或名称后按 Enter", "Name box: type a cell, range or name"],
});

/**
 * Shows the address of the active cell, and goes to an address that is typed. It lies over the left end of the formula
 * bar.
 */
export function NameBox() {
  const activeCell = useRibbon((state) => state.activeCell);
  const isShown = useRibbon((state) => state.formulaBarVisible && state.hasWorkbook);
  const host = useRibbon((state) => state.host);
  const [typed, setTyped] = useState<string>();
  const [error, setError] = useState<string | null>(null);
  if (!isShown || !host) return null;

  function reset(): void {
    setTyped(undefined);
    setError(null);
  }
  /** Moves the focus to the grid, so that the next keys are entered in the cell. */
  function leave(field: HTMLInputElement): void {
    field.blur();
    host?.focusGrid();
  }
  async function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    const field = event.currentTarget;
    if (isComposing(event.nativeEvent)) return;
    // The grid would handle the keys as well.
    event.stopPropagation();
    if (event.key === "Escape") {
      reset();
      leave(field);
    }
    if (event.key !== "Enter" || !host) return;
    event.preventDefault();
    const reference = typed ?? activeCell;
    const going = goToReference(host.commandContext(), reference);
    // The focus moves immediately: the cell is already selected, although the cells around it are still being loaded.
    leave(field);
    const failure = await going;
    if (failure === null) return;
    field.focus();
    setTyped(reference);
    setError(failure);
  }
  return (
    <Tooltip content={error ?? t.appNameBoxTitle()}>
      <input
        className={styles.nameBox}
        data-ui-chrome=""
        data-invalid={error === null ? undefined : ""}
        aria-label={t.appNameBoxTitle()}
        aria-invalid={error !== null}
        placeholder="A1"
        spellCheck={false}
        value={typed ?? activeCell}
        onFocus={(event) => {
          setTyped(activeCell);
          event.currentTarget.select();
        }}
        onChange={(event) => {
          setTyped(event.currentTarget.value);
          setError(null);
        }}
        onBlur={reset}
        onKeyDown={(event) => void onKeyDown(event)}
      />
    </Tooltip>
  );
}
