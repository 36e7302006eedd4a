/** What the desktop keeps for the person. */
import { create } from "zustand";
import { runUnobserved } from "../../../shared/index.ts";
import { IS_MAC } from "../../ui-kit/index.ts";
import { invokeDesktopChannel as ask } from "../desktop/index.ts";
import { changeSetting } from "./change.ts";
import { t } from "./texts.ts";

export const CLOSE_ACTIONS = ["ask", "minimize", "exit"] as const;
export type CloseAction = (typeof CLOSE_ACTIONS)[number];

/** Those that the desktop has answered for. */
interface DesktopSettings {
  readonly fontScale?: number;
  readonly closeAction?: string;
  readonly autoStart?: boolean;
  readonly preventSleep?: boolean;
  /** Absent where there is none. */
  readonly pet?: boolean;
}

export const useDesktopSettings = create<DesktopSettings>(() => ({}));
const { getState, setState } = useDesktopSettings;

/** The tray and the close question change some of them too. */
export function loadDesktopSettings(): void {
  runUnobserved(async () => setState({ fontScale: await ask("fontScale.get") }));
  // macOS has no tray for the program, so that a close always quits.
  if (!IS_MAC) runUnobserved(async () => setState({ closeAction: await ask("closeAction.get") }));
  runUnobserved(async () => setState({ autoStart: (await ask("autoStart.get")).enabled }));
  runUnobserved(async () => setState({ preventSleep: (await ask("preventSleep.get")).enabled }));
  runUnobserved(async () => {
    const { supported, enabled } = await ask("pet.getState");
    if (supported) setState({ pet: enabled });
  });
}

let lastChange = 0;
const newest = new Map<keyof DesktopSettings, number>();

/** Of several quick changes, only the answer to the last one counts. */
function change<Name extends keyof DesktopSettings>(
  name: Name,
  value: DesktopSettings[Name],
  write: () => Promise<DesktopSettings[Name]>,
): Promise<boolean> {
  const number = ++lastChange;
  newest.set(name, number);
  const show = (shown: DesktopSettings[Name]) => newest.get(name) === number && setState({ [name]: shown });
  return changeSetting({ from: getState()[name], to: value, show, write });
}

export function setFontScale(value: number): Promise<boolean> {
  return change("fontScale", value, () => ask("fontScale.set", { value }));
}

export function setCloseAction(value: CloseAction): Promise<boolean> {
  return change("closeAction", value, async () => {
    await ask("closeAction.set", { value });
    return value;
  });
}

export function setAutoStartEnabled(enabled: boolean): Promise<boolean> {
  return change("autoStart", enabled, async () => (await ask("autoStart.set", { enabled })).enabled);
}

export function setPreventSleep(enabled: boolean): Promise<boolean> {
  return change("preventSleep", enabled, async () => {
    const answer = await ask(enabled ? "preventSleep.enable" : "preventSleep.disable");
    if (enabled && !answer.enabled) throw new Error(t.cannotPreventSleep());
    return answer.enabled;
  });
}

export function setPetEnabled(enabled: boolean): Promise<boolean> {
  return change("pet", enabled, async () => (await ask("pet.setEnabled", enabled)).enabled);
}
