/** Settings that the backend or the desktop stores for the person. */
import { create, type StoreApi, type UseBoundStore } from "zustand";
import { ended, withDeadline } from "../../../shared/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

/** How long a change waits for an earlier one that the store doesn't answer. */
const PATIENCE_MS = 3000;

interface Shown<Value> {
  /** Absent until the store has answered, and where the setting doesn't exist. */
  readonly value?: Value | undefined;
  readonly loadFailed: boolean;
  readonly isSaving: boolean;
}

export interface Setting<Value> {
  readonly useSetting: UseBoundStore<StoreApi<Shown<Value>>>;
  /** Reads the setting. It never rejects: failures show in `loadFailed`. */
  readonly load: () => Promise<void>;
  /** Returns whether the new value was stored. */
  readonly change: (value: Value) => Promise<boolean>;
}

interface Store<Value> {
  readonly read: () => Promise<Value | undefined>;
  /** Stores a value, and returns the one that now applies. */
  readonly write: (value: Value) => Promise<Value>;
  /** Whether a new value is shown before it was stored. By default it is. */
  readonly showsAtOnce?: (value: Value) => boolean;
  /** Tells the person that a value couldn't be stored. */
  readonly report?: (error: unknown, value: Value) => void;
}

export function createSetting<Value>(store: Store<Value>): Setting<Value> {
  const { read, write, showsAtOnce = () => true, report = reportUnsaved } = store;
  const useSetting = create<Shown<Value>>(() => ({ loadFailed: false, isSaving: false }));
  const { getState, setState } = useSetting;
  let kept: Value | undefined;
  let changes = 0;
  /** The number of the latest change that was stored. */
  let keptChange = 0;
  let writing: Promise<void> | undefined;

  async function load(): Promise<void> {
    if (getState().isSaving) return;
    const before = changes;
    setState({ loadFailed: false });
    const answer = await read().then(
      (value) => ({ value, loadFailed: false }),
      () => ({ value: kept, loadFailed: true }),
    );
    if (before !== changes) return;
    kept = answer.value;
    setState(answer);
  }

  /**
   * Shows a new value at once, and restores the old one if it can't be stored. Requests that are sent together could
   * arrive in the wrong order, so a change waits for the one before it. Of several that wait, only the last is sent.
   */
  async function change(value: Value): Promise<boolean> {
    const own = ++changes;
    setState({ isSaving: true, ...(showsAtOnce(value) && { value }) });
    await writing;
    if (own !== changes) return false;
    const answer = write(value);
    writing = withDeadline(ended(answer), PATIENCE_MS, () => undefined);
    const isKept = await answer.then(
      (holds) => {
        if (own > keptChange) [keptChange, kept] = [own, holds];
        return true;
      },
      (error) => {
        if (own === changes) report(error, value);
        return false;
      },
    );
    if (own === changes) setState({ value: kept, isSaving: false });
    return isKept;
  }
  return { useSetting, load, change };
}

interface Change<Value> {
  readonly from: Value;
  readonly to: Value;
  readonly show: (value: Value) => unknown;
  /** Stores the new value, and returns the one that now applies. */
  readonly write: () => Promise<Value>;
}

/** Changes a part of something larger that is shown, in the same way as a setting. */
export async function changeSetting<Value>({ from, to, show, write }: Change<Value>): Promise<boolean> {
  show(to);
  try {
    show(await write());
    return true;
  } catch (error) {
    show(from);
    reportUnsaved(error);
    return false;
  }
}

export function reportUnsaved(error: unknown): void {
  reportErrorToast(error, { fallbackTitle: t.saveFailed(), duration: 4000 });
}
