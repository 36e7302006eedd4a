import { createContext, type ReactNode, useContext, useEffect, useMemo, useSyncExternalStore } from "react";
import { useShallow } from "zustand/react/shallow";
import { errorMessage } from "../../../shared/index.ts";
import { isTextField, returnFocus } from "../focus.ts";
import { toast } from "../overlays/toast.tsx";
import { type Appearance, type Command, isAvailable, type StateSource, textIn } from "./command.ts";
import { commandForKey, formatKeys, isCopyKey, type KeyPlace, whyNoCommand } from "./keys.ts";

interface Scope<State> {
  readonly source: StateSource<State>;
  readonly onError: (error: unknown) => void;
}

const showError = (error: unknown) => toast(errorMessage(error), { tone: "error" });

/** Menus whose commands need no state work without a provider. */
const ScopeContext = createContext<Scope<unknown>>({
  source: { getState: () => undefined, subscribe: () => () => {} },
  onError: showError,
});

/** A context can't have a type parameter. The commands of a page must have the same type of state as its provider. */
function useScope<State>(): Scope<State> {
  return useContext(ScopeContext) as Scope<State>;
}

async function perform<State>({ source, onError }: Scope<State>, action: (state: State) => unknown): Promise<void> {
  try {
    await action(source.getState());
  } catch (error) {
    onError(error);
  }
}

function placeOf(target: EventTarget | null): KeyPlace | undefined {
  if (!(target instanceof Element)) return "page";
  if (document.querySelector("[data-ui-dialog]") || target.closest("[data-ui-popup]")) return undefined;
  if (isTextField(target)) return target instanceof HTMLElement && target.isContentEditable ? "formatted" : "text";
  return target.matches("button, a, input, summary, [role=switch], [role=separator]") ? "control" : "page";
}

/** Whether read-only text is selected, such as an answer of the AI. The browser copies it. */
function copiesSelectedText(event: KeyboardEvent): boolean {
  if (!isCopyKey(event) || !(event.target instanceof Node)) return false;
  const selection = getSelection();
  return selection?.type === "Range" && event.target.contains(selection.anchorNode);
}

interface CommandProviderProps<State> {
  readonly source: StateSource<State>;
  /** The commands whose keys work anywhere on the page. */
  readonly commands?: readonly Command<State>[];
  /** Called with the error of a command. By default, it is shown as a toast. */
  readonly onError?: (error: unknown) => void;
  /** Called with the reason why a key with Ctrl or Cmd had no effect. */
  readonly onUnavailable?: (reason: string) => void;
  readonly children: ReactNode;
}

export function CommandProvider<State>({
  source,
  commands,
  onError = showError,
  onUnavailable,
  children,
}: CommandProviderProps<State>) {
  const scope = useMemo(() => ({ source, onError }), [source, onError]);
  useEffect(() => {
    if (!commands) return;
    const onKeyDown = (event: KeyboardEvent) => {
      const place = event.defaultPrevented || copiesSelectedText(event) ? undefined : placeOf(event.target);
      const state = scope.source.getState();
      const command = place && commandForKey(commands, event, state, place);
      if (!command) {
        const reason = place && (event.ctrlKey || event.metaKey) && whyNoCommand(commands, event, state, place);
        if (!reason || !onUnavailable) return;
        event.preventDefault();
        onUnavailable(reason);
        return;
      }
      event.preventDefault();
      void perform(scope, command.run);
    };
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, [scope, commands, onUnavailable]);
  return <ScopeContext value={scope}>{children}</ScopeContext>;
}

/** Renders again only if the selected value has changed. Its properties are compared as well. */
export function useCommandState<State, Value>(select: (state: State) => Value): Value {
  const { source } = useScope<State>();
  const selectStable = useShallow(select);
  return useSyncExternalStore(source.subscribe, () => selectStable(source.getState()));
}

/** For lists that are created on each call, and therefore can't be subscribed to. */
export function useCurrentState<State>(): State {
  return useScope<State>().source.getState();
}

/**
 * Closes the pop-up that contains the controls after one of them was used. An example is a folded group of the ribbon.
 */
export const CloseAroundContext = createContext<() => void>(() => {});

/**
 * Returns a function that runs an action like a click on a control: it restores the focus before, and reports errors.
 */
export function usePerform<State>(): (action: (state: State) => unknown) => void {
  const scope = useScope<State>();
  const closeAround = useContext(CloseAroundContext);
  return (action) => {
    closeAround();
    returnFocus();
    void perform(scope, action);
  };
}

export function useAppearance<State>(control: Appearance<State>) {
  return useCommandState((state: State) => {
    const enabled = isAvailable(control, state);
    const note = enabled ? control.description : (control.whyUnavailable ?? control.description);
    return {
      label: textIn(control.label, state),
      note: note && textIn(note, state),
      keys: control.keys?.[0] && formatKeys(control.keys[0]),
      enabled,
      checked: control.checked?.(state),
      hidden: control.hidden?.(state) ?? false,
    };
  });
}
