import { useCallback, useEffect, useId, useState } from "react";
import { isFoundIn } from "../../../../shared/index.ts";
import { Button, Icon, isComposing, SelectChevron, Spinner, TextInput } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { formatMoment } from "../../screen-kit/index.ts";
import { cleanTitle } from "../task-view.ts";
import { t } from "../texts.ts";
import type { PanelHeights } from "./floating-panel.tsx";
import styles from "./form.module.css";
import { PanelField } from "./panel-field.tsx";

const DEFAULT_THREAD = "default";

const HEIGHTS: PanelHeights = {
  minScrollableHeight: 96,
  minimumPanelHeight: 200,
  reservedHeight: 56,
};
const MAX_LIST_HEIGHT = 264;

interface ConversationSelectProps {
  readonly label: string;
  /** The id of a thread, or null for a thread of the task's own. */
  readonly value: string | null;
  readonly onChange: (threadId: string | null) => void;
}

/** Lets the person choose the thread that gets the results. */
export function ConversationSelect({ label, value, onChange }: ConversationSelectProps) {
  const conversations = useConversationOptions(true);
  const { sessionOptions, sessionsLoading } = conversations;
  const chosen = sessionOptions.find((option) => option.value === value);
  const name = chosen?.label ?? (value === null ? t.newThread() : sessionsLoading ? t.loading() : t.threadDeleted());
  return (
    <PanelField label={label} text={name} icon={(isOpen) => <SelectChevron open={isOpen} />} heights={HEIGHTS}>
      {(close, maxHeight) => (
        <Conversations
          {...conversations}
          value={value}
          maxHeight={Math.min(maxHeight, MAX_LIST_HEIGHT)}
          onPick={(threadId) => {
            onChange(threadId);
            close();
          }}
        />
      )}
    </PanelField>
  );
}

interface ConversationsProps extends ReturnType<typeof useConversationOptions> {
  readonly value: string | null;
  readonly maxHeight: number;
  readonly onPick: (threadId: string | null) => void;
}

function Conversations(props: ConversationsProps) {
  const { sessionOptions, sessionsLoading, sessionsError, reloadSessions, value, maxHeight, onPick } = props;
  const [query, setQuery] = useState("");
  const [active, setActive] = useState(0);
  const listId = useId();
  const found = sessionOptions.filter((option) => isFoundIn([option.label], query));
  const rows = [...(query.trim() ? [] : [{ value: null, label: t.newThread(), lastActiveAt: undefined }]), ...found];
  function move(step: number) {
    const next = Math.min(Math.max(active + step, 0), rows.length - 1);
    setActive(next);
    document.getElementById(`${listId}-${next}`)?.scrollIntoView({ block: "nearest" });
  }
  return (
    <>
      <TextInput
        autoFocus
        icon="search"
        label={t.searchThreads()}
        placeholder={t.searchThreads()}
        role="combobox"
        aria-expanded
        aria-controls={listId}
        aria-activedescendant={`${listId}-${active}`}
        value={query}
        onValueChange={(next) => {
          setQuery(next);
          setActive(0);
        }}
        onKeyDown={(event) => {
          if (isComposing(event.nativeEvent)) return;
          const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
          if (step === undefined && event.key !== "Enter") return;
          event.preventDefault();
          const row = rows[active];
          if (step) move(step);
          else if (row) onPick(row.value);
        }}
      />
      <div id={listId} role="listbox" aria-label={t.thread()} className={styles.options} style={{ maxHeight }}>
        {rows.map((row, at) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the search box has the keys
          // biome-ignore lint/a11y/useFocusableInteractive: the search box keeps the focus
          <div
            key={row.value ?? ""}
            id={`${listId}-${at}`}
            role="option"
            aria-selected={row.value === value}
            data-active={at === active || undefined}
            className={styles.option}
            onPointerMove={() => setActive(at)}
            onClick={() => onPick(row.value)}
          >
            <Icon name={row.value === null ? "add" : "chat"} />
            <span>{row.label}</span>
            {row.lastActiveAt !== undefined && <small>{formatMoment(row.lastActiveAt)}</small>}
          </div>
        ))}
      </div>
      {sessionsLoading && sessionOptions.length === 0 && <Spinner size={16} />}
      {sessionsError && (
        <p role="alert" className={styles.note}>
          {t.threadsFailed()}
          <Button variant="link" onClick={reloadSessions}>
            {t.reload()}
          </Button>
        </p>
      )}
      {!sessionsError && rows.length === 0 && <p className={styles.note}>{t.noThreads()}</p>}
    </>
  );
}

interface ConversationOption {
  readonly value: string;
  readonly label: string;
  readonly participants: readonly string[];
  readonly lastActiveAt: number;
}

/** The threads that can get a task's results. They are loaded when the list is opened. */
function useConversationOptions(enabled: boolean) {
  const [sessionOptions, setOptions] = useState<readonly ConversationOption[]>([]);
  const [sessionsLoading, setLoading] = useState(false);
  const [sessionsError, setError] = useState(false);
  const reloadSessions = useCallback(async () => {
    setLoading(true);
    setError(false);
    try {
      const { threads } = await callBackend("listThreads");
      const known = threads.filter(({ id }) => id !== DEFAULT_THREAD);
      setOptions(
        known.map(({ id, title, participants, lastActiveAt }) => ({
          value: id,
          label: cleanTitle(title) || t.unnamedThread(),
          participants,
          lastActiveAt,
        })),
      );
    } catch {
      setOptions([]);
      setError(true);
    }
    setLoading(false);
  }, []);
  useEffect(() => {
    if (enabled) void reloadSessions();
  }, [enabled, reloadSessions]);
  return { sessionOptions, sessionsLoading, sessionsError, reloadSessions };
}
