import { useEffect, useState } from "react";
import type { Space } from "../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../shared/index.ts";
import { Button, Icon, keepFocus, MaskIcon, Popover, SelectChevron, TextInput } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { menus, useHighlight } from "../screen-kit/index.ts";
import styles from "./spaces.module.css";
import { t } from "./texts.ts";

interface SpaceSelectorProps {
  /** The chosen space. Undefined for the documents of all spaces. */
  readonly space: Space | undefined;
  readonly onChange: (space: Space | undefined) => void;
}

export function SpaceSelector({ space, onChange }: SpaceSelectorProps) {
  const [isOpen, setOpen] = useState(false);
  const trigger = (
    <Button variant="ghost" aria-label={`${t.space()}：${space?.name ?? t.allSpaces()}`} className={styles.selector}>
      <MaskIcon src="/icons/openFolder.svg" size={16} className={styles.folder} />
      <span className={styles.name}>{space?.name ?? t.allSpaces()}</span>
      <SelectChevron open={isOpen} />
    </Button>
  );
  return (
    <Popover label={t.space()} trigger={trigger} className={menus.picker} onOpenChange={setOpen}>
      {(close) => (
        <SpaceOptions
          space={space}
          onChange={(next) => {
            close();
            onChange(next);
          }}
        />
      )}
    </Popover>
  );
}

function SpaceOptions({ space: chosen, onChange }: SpaceSelectorProps) {
  const { spaces, loading, error, reload } = useSpaces(true);
  const [query, setQuery] = useState("");
  const found = spaces.filter(({ name }) => isFoundIn([name], query));
  const options = query.trim() ? found : [undefined, ...found];
  const { index, highlight, keysFor } = useHighlight(options, query);
  const remark = loading ? t.loadingSpaces() : found.length === 0 && (query.trim() ? t.noSpace() : t.noSpaces());
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the field and the buttons within
    <div tabIndex={-1} data-takes-keys="" className={menus.keyed} onKeyDown={keysFor(onChange)}>
      <TextInput
        icon="search"
        label={t.searchSpaces()}
        placeholder={t.searchSpaces()}
        value={query}
        onValueChange={setQuery}
      />
      <div className={menus.options}>
        {options.map((space, at) => (
          <button
            key={space?.id ?? ""}
            type="button"
            className={menus.row}
            data-highlighted={at === index || undefined}
            aria-pressed={space?.id === chosen?.id}
            onMouseMove={() => highlight(at)}
            onMouseDown={keepFocus}
            onFocus={() => highlight(at)}
            onClick={() => onChange(space)}
          >
            <Icon name={space ? "folder" : "cloud"} size={18} />
            <span className={menus.name}>{space?.name ?? t.allSpaces()}</span>
            {space?.id === chosen?.id && <Icon name="check" className={menus.tick} />}
          </button>
        ))}
        {error ? (
          <div role="alert" className={styles.remark}>
            {error}
            <Button variant="link" onClick={reload}>
              {t.retry()}
            </Button>
          </div>
        ) : (
          remark && (
            <div role="status" className={styles.remark}>
              {remark}
            </div>
          )
        )}
      </div>
    </div>
  );
}

interface SpaceList {
  readonly spaces: readonly Space[];
  readonly loading: boolean;
  readonly error: string | null;
  readonly loaded: boolean;
}

/** Loads the list of spaces each time that `enabled` becomes true, or `reload` is called. */
function useSpaces(enabled: boolean): SpaceList & { readonly reload: () => void } {
  const [list, setList] = useState<SpaceList>({ spaces: [], loading: false, error: null, loaded: false });
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt loads it anew
  useEffect(() => {
    if (!enabled) {
      setList((before) => ({ ...before, loading: false, loaded: false }));
      return;
    }
    const request = new AbortController();
    const end = (outcome: Pick<SpaceList, "spaces" | "error">) =>
      request.signal.aborted || setList({ ...outcome, loading: false, loaded: true });
    setList((before) => ({ ...before, loading: true, error: null }));
    callBackend("spaces", {}, { signal: request.signal }).then(
      ({ spaces }) => end({ spaces: Array.isArray(spaces) ? spaces : [], error: null }),
      () => end({ spaces: [], error: t.spacesFailed() }),
    );
    return () => request.abort();
  }, [enabled, attempt]);
  return { ...list, reload: () => setAttempt((count) => count + 1) };
}
