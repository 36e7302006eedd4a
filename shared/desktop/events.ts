/** What the main process tells the main window's page, one way. */
import { z } from "zod";
import { PPTX_RELAY_EVENTS, XLSX_RELAY_EVENTS } from "../surfaces/index.ts";
import { desktopPetInteractionActionSchema, PET_FILE_KINDS } from "./pet.ts";
import { recoverySnapshotSchema, startupStateSchema, windowStateSchema } from "./records.ts";

const bare = z.object({});

/** Each kind's own fields; they travel beside `type`. */
export const DESKTOP_EVENTS = {
  "startup-state": startupStateSchema,
  "startup-failure": z.object({ code: z.string(), message: z.string() }),
  "window-state": windowStateSchema,
  /** With a path, that file of its project is opened beside it. */
  "thread-activation": z.object({ threadId: z.string(), path: z.string().optional() }),
  /** The person wants a document back from an earlier run. They may go elsewhere before it is open. */
  "document-recovery": z.object({ kind: z.enum(["pptx", "xlsx"]), isUnderWay: z.boolean() }),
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
  /** In a web page of the panel, the person has pressed the key that closes a tab. */
  "tab-close-pressed": bare,
  "speech-text": z.object({ sessionId: z.string(), text: z.string() }),
  /** With the reason for people, where it has failed. */
  "speech-ended": z.object({ sessionId: z.string(), failure: z.string().optional() }),
  "tessary-state": z.object({ state: z.enum(["loading", "ready", "failed"]), error: z.string().optional() }),
  "tessary-reload-requested": z.object({ currentUrl: z.string().nullable() }),
  "pet-state": z.object({ enabled: z.boolean() }),
  /** The pet knows nothing yet: it wants all that the page would tell it. */
  "pet-feed-requested": bare,
  "pet-results-cleared": bare,
  "pet-file-opened": z.object({ threadId: z.string(), path: z.string(), kind: z.enum(PET_FILE_KINDS) }),
  "pet-interaction-dismissed": z.object({ requestId: z.string() }),
  "pet-interaction-action": z.object({ action: desktopPetInteractionActionSchema }),
  ...PPTX_RELAY_EVENTS,
  ...XLSX_RELAY_EVENTS,
} as const satisfies Record<string, z.ZodType>;

export type DesktopEventType = keyof typeof DESKTOP_EVENTS;

type Fields<Type extends DesktopEventType> = z.output<(typeof DESKTOP_EVENTS)[Type]>;

export type DesktopEvent<Type extends DesktopEventType = DesktopEventType> = {
  [Each in Type]: { readonly type: Each } & (Fields<Each> extends Record<string, never> ? unknown : Fields<Each>);
}[Type];
