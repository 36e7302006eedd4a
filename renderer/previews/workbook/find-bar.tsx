import { useDeferredValue, useEffect, useMemo, useState } from "react";
import { IconButton, isComposing, TextInput } from "../../ui-kit/index.ts";
import { t as previewTexts } from "../texts.ts";
import { findMatches, MAX_MATCHES, type Match } from "./finding.ts";
import type { PreviewSheet } from "./protocol.ts";
import { t } from "./texts.ts";
import styles from "./workbook.module.css";

interface FindBarProps {
  readonly sheets: readonly PreviewSheet[];
  readonly onFound: (match: Match) => void;
  readonly onClose: () => void;
}

export function FindBar({ sheets, onFound, onClose }: FindBarProps) {
  const [sought, setSought] = useState("");
  const [at, setAt] = useState(0);
  const settled = useDeferredValue(sought);
  const matches = useMemo(() => findMatches(sheets, settled), [sheets, settled]);
  const match = matches[at];
  useEffect(() => {
    if (match) onFound(match);
  }, [match, onFound]);
  const step = (by: number) => matches.length > 0 && setAt((at + by + matches.length) % matches.length);
  const count = matches.length === MAX_MATCHES ? t.foundMany : t.found;
  return (
    <search
      className={styles.find}
      data-density="compact"
      onKeyDown={(event) => {
        if (isComposing(event.nativeEvent)) return;
        if (event.key === "Escape") onClose();
        else if (event.key === "Enter") step(event.shiftKey ? -1 : 1);
        else return;
        event.preventDefault();
        event.stopPropagation();
      }}
    >
      <TextInput
        autoFocus
        label={t.find()}
        icon="search"
        value={sought}
        onValueChange={(next) => {
          setSought(next);
          setAt(0);
        }}
      />
      <span role="status" className={styles.count}>
        {settled && (matches.length > 0 ? count({ n: at + 1, count: matches.length }) : t.nothingFound())}
      </span>
      <IconButton size="sm" icon="chevronUp" label={previewTexts.previous()} onClick={() => step(-1)} />
      <IconButton size="sm" icon="chevronDown" label={previewTexts.next()} onClick={() => step(1)} />
      <IconButton size="sm" icon="close" label={previewTexts.close()} onClick={onClose} />
    </search>
  );
}
