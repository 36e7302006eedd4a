/** What the desktop keeps for the person. The menu shows what the desktop answers, never what was merely wished. */
import { create } from "zustand";
import { FONT_SIZE_SCALES, runUnobserved } from "../../../shared/index.ts";
import { type MenuEntry, toast } from "../../ui-kit/index.ts";
import { invokeDesktopChannel as ask } from "../desktop/index.ts";
import { t } from "./texts.ts";

interface DesktopSettings {
  readonly fontScale?: number;
  readonly closeAction?: string;
  readonly autoStart?: boolean;
  readonly preventSleep?: boolean;
}

export const useDesktopSettings = create<DesktopSettings>(() => ({}));
const { setState } = useDesktopSettings;

/** The tray and the close question change some of them too. */
export function loadDesktopSettings(): void {
  runUnobserved(async () => setState({ fontScale: await ask("fontScale.get") }));
  runUnobserved(async () => setState({ closeAction: await ask("closeAction.get") }));
  runUnobserved(async () => setState({ autoStart: (await ask("autoStart.get")).enabled }));
  runUnobserved(async () => setState({ preventSleep: (await ask("preventSleep.get")).enabled }));
}

const SCALE_NAMES = [t.smallest, t.smaller, t.normal, t.larger, t.largest];

export const FONT_SCALE_MENU: MenuEntry<DesktopSettings> = {
  kind: "submenu",
  label: t.fontScale,
  icon: "fontLarger",
  hidden: ({ fontScale }) => fontScale === undefined,
  items: FONT_SIZE_SCALES.map((value, index) => ({
    id: `settings.fontScale.${value}`,
    label: SCALE_NAMES[index] ?? t.normal,
    checked: ({ fontScale }) => fontScale === value,
    run: async () => setState({ fontScale: await ask("fontScale.set", { value }) }),
  })),
};

export const SYSTEM_MENU: MenuEntry<DesktopSettings> = {
  kind: "submenu",
  label: t.system,
  icon: "monitor",
  hidden: ({ closeAction }) => closeAction === undefined,
  items: [
    {
      id: "settings.autoStart",
      label: t.autoStart,
      checked: ({ autoStart }) => autoStart === true,
      run: async ({ autoStart }) =>
        setState({ autoStart: (await ask("autoStart.set", { enabled: !autoStart })).enabled }),
    },
    {
      id: "settings.preventSleep",
      label: t.preventSleep,
      checked: ({ preventSleep }) => preventSleep === true,
      async run({ preventSleep }) {
        const { enabled } = await ask(preventSleep ? "preventSleep.disable" : "preventSleep.enable");
        setState({ preventSleep: enabled });
        if (!preventSleep && !enabled) toast(t.cannotPreventSleep(), { tone: "warning" });
      },
    },
    "separator",
    { kind: "heading", label: t.closeAction },
    ...(["ask", "minimize", "exit"] as const).map<MenuEntry<DesktopSettings>>((value) => ({
      id: `settings.closeAction.${value}`,
      label: t[value],
      checked: ({ closeAction }) => closeAction === value,
      async run() {
        await ask("closeAction.set", { value });
        setState({ closeAction: value });
      },
    })),
  ],
};
