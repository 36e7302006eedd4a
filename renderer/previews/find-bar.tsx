/** The search bar above previews that can be searched. */
import {
  type EffectCallback,
  type RefObject,
  useCallback,
  useDeferredValue,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { IconButton, isComposing, TextInput } from "../ui-kit/index.ts";
import styles from "./find-bar.module.css";
import { t } from "./texts.ts";

/** The maximum number of matches. The search ends when it is reached. */
export const MAX_MATCHES = 1000;

export interface Finding {
  readonly isOpen: boolean;
  readonly field: RefObject<HTMLInputElement | null>;
  /** Opens the bar. If it is already open, its text is selected. */
  readonly open: () => void;
  /** Closes the bar, and returns the focus to where it was. */
  readonly close: () => void;
}

export function useFinding(): Finding {
  const [isOpen, setOpen] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const origin = useRef<Element>(null);
  const open = useCallback(() => {
    if (!field.current) origin.current = document.activeElement;
    field.current?.focus();
    field.current?.select();
    setOpen(true);
  }, []);
  const close = useCallback(() => {
    setOpen(false);
    if (origin.current instanceof HTMLElement) origin.current.focus({ preventScroll: true });
  }, []);
  return { isOpen, field, open, close };
}

type PressedKey = Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "preventDefault">;

/** A key handler for the element with the searched content. */
export function openOnFindKey(event: PressedKey, open: Finding["open"]): void {
  if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== "f") return;
  event.preventDefault();
  open();
}

interface FindBarProps<Match> {
  readonly label: string;
  readonly finding: Finding;
  /** Finds all matches. The function keeps its identity as long as the content is the same. */
  readonly find: (sought: string) => readonly Match[];
  /** Shows one of the matches. The returned function is called before the next one is shown. */
  readonly onFound: (match: Match, matches: readonly Match[]) => ReturnType<EffectCallback>;
}

export function FindBar<Match>({ label, finding, find, onFound }: FindBarProps<Match>) {
  const [sought, setSought] = useState("");
  const [chosen, setChosen] = useState(0);
  const settled = useDeferredValue(sought);
  const matches = useMemo(() => find(settled), [find, settled]);
  // The content may have changed, and have fewer matches now.
  const at = Math.min(chosen, Math.max(0, matches.length - 1));
  const match = matches[at];
  useEffect(() => (match ? onFound(match, matches) : undefined), [match, matches, onFound]);
  const step = (by: number) => matches.length > 0 && setChosen((at + by + matches.length) % matches.length);
  const count = matches.length === MAX_MATCHES ? t.foundMany : t.found;
  return (
    <search
      className={styles.find}
      data-density="compact"
      onKeyDown={(event) => {
        if (isComposing(event.nativeEvent)) return;
        if (event.key === "Escape") finding.close();
        else if (event.key === "Enter") step(event.shiftKey ? -1 : 1);
        else return;
        event.preventDefault();
        event.stopPropagation();
      }}
    >
      <TextInput
        ref={finding.field}
        autoFocus
        label={label}
        icon="search"
        value={sought}
        onValueChange={(next) => {
          setSought(next);
          setChosen(0);
        }}
      />
      <span role="status" className={styles.count}>
        {settled && (matches.length > 0 ? count({ n: at + 1, count: matches.length }) : t.nothingFound())}
      </span>
      <IconButton size="sm" icon="chevronUp" label={t.previous()} onClick={() => step(-1)} />
      <IconButton size="sm" icon="chevronDown" label={t.next()} onClick={() => step(1)} />
      <IconButton size="sm" icon="close" label={t.close()} onClick={finding.close} />
    </search>
  );
}
