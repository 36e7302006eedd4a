/** What the main process tells the main window's page, one way. */
import { z } from "zod";
import { PPTX_RELAY_EVENTS, XLSX_RELAY_EVENTS } from "../surfaces/index.ts";
import { recoverySnapshotSchema, startupStateSchema, windowStateSchema } from "./records.ts";

const bare = z.object({});

/** Each kind's own fields; they travel beside `type`. */
export const DESKTOP_EVENTS = {
  "startup-state": startupStateSchema,
  "startup-failure": z.object({ code: z.string(), message: z.string() }),
  "window-state": windowStateSchema,
  "thread-activation": z.object({ threadId: z.string() }),
  "quick-action": z.object({ quickAction: z.string() }),
  "evolution-suggestions": bare,
  "evolution-changelog": z.object({ skillName: z.string() }),
  /** The backend is down and will not be restarted again. */
  "backend-gave-up": z.object({ reason: z.string() }),
  "disk-low": bare,
  /** Carries an id when the resume opened a recovery cycle, which the page then acknowledges. */
  "system-resume": z.object({ desktopRecoveryId: z.string().optional() }),
  "recovery-state": recoverySnapshotSchema,
  /** Only what changed. An `error` of null clears the tab's error. */
  "browser-state": z.object({
    tabId: z.string(),
    loading: z.boolean().optional(),
    error: z.string().nullable().optional(),
    url: z.string().optional(),
    title: z.string().optional(),
    canGoBack: z.boolean().optional(),
    canGoForward: z.boolean().optional(),
  }),
  "tessary-state": z.object({ state: z.enum(["loading", "ready", "failed"]), error: z.string().optional() }),
  "tessary-reload-requested": z.object({ currentUrl: z.string().nullable() }),
  ...PPTX_RELAY_EVENTS,
  ...XLSX_RELAY_EVENTS,
} as const satisfies Record<string, z.ZodType>;

export type DesktopEventType = keyof typeof DESKTOP_EVENTS;

type Fields<Type extends DesktopEventType> = z.output<(typeof DESKTOP_EVENTS)[Type]>;

export type DesktopEvent<Type extends DesktopEventType = DesktopEventType> = {
  [Each in Type]: { readonly type: Each } & (Fields<Each> extends Record<string, never> ? unknown : Fields<Each>);
}[Type];
