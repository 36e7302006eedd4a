/** What the backend or the desktop keeps for the person. */
import { create, type StoreApi, type UseBoundStore } from "zustand";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

interface Shown<Value> {
  /** Absent until its keeper has answered, and where there is no such setting. */
  readonly value?: Value | undefined;
  readonly loadFailed: boolean;
  readonly isSaving: boolean;
}

export interface Setting<Value> {
  readonly useSetting: UseBoundStore<StoreApi<Shown<Value>>>;
  /** Never rejects: `loadFailed` tells of it. */
  readonly load: () => Promise<void>;
  /** Answers whether it is kept. */
  readonly change: (value: Value) => Promise<boolean>;
}

interface Keeper<Value> {
  readonly read: () => Promise<Value | undefined>;
  /** Answers what holds now. */
  readonly write: (value: Value) => Promise<Value>;
}

export function createSetting<Value>({ read, write }: Keeper<Value>): Setting<Value> {
  const useSetting = create<Shown<Value>>(() => ({ loadFailed: false, isSaving: false }));
  const { getState, setState } = useSetting;
  let kept: Value | undefined;
  let changes = 0;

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

  /** A choice shows at once, and is taken back when it can't be kept. Of several, only the last one's answer shows. */
  async function change(value: Value): Promise<boolean> {
    const own = ++changes;
    setState({ value, isSaving: true });
    const isKept = await write(value).then(
      (answer) => {
        kept = answer;
        return true;
      },
      (error) => {
        reportUnsaved(error);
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
  /** Answers what holds now. */
  readonly write: () => Promise<Value>;
}

/** The same for a part of something larger that is shown. */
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
