/** Events that the main process sends to the main window's page. */
import { z } from "zod";
import { PPTX_RELAY_EVENTS, XLSX_RELAY_EVENTS } from "../surfaces/index.ts";
import { desktopPetInteractionActionSchema, PET_FILE_KINDS } from "./pet.ts";
import { recoverySnapshotSchema, startupStateSchema, windowStateSchema } from "./records.ts";

const bare = z.object({});

/** The fields of each kind of event, which are sent together with its `type`. */
const DESKTOP_EVENTS = {
  "startup-state": startupStateSchema,
  "startup-failure": z.object({ code: z.string(), message: z.string() }),
  "window-state": windowStateSchema,
  /** If there is a path, this file of the thread's project is opened as well. */
  "thread-activation": z.object({ threadId: z.string(), path: z.string().optional() }),
  /** The person is reopening a document from an earlier run, and may go to another page before it is open. */
  "document-recovery": z.object({ kind: z.enum(["pptx", "xlsx"]), isUnderWay: z.boolean() }),
  "quick-action": z.object({ quickAction: z.string() }),
  "evolution-suggestions": bare,
  "evolution-changelog": z.object({ skillName: z.string() }),
  /** The backend has stopped, and will not be restarted again. */
  "backend-gave-up": z.object({ reason: z.string() }),
  "disk-low": bare,
  /** If the system's resume has started a recovery, its id is given, and the page acknowledges it. */
  "system-resume": z.object({ desktopRecoveryId: z.string().optional() }),
  "recovery-state": recoverySnapshotSchema,
  /** Only the changed fields. If `error` is null, the tab no longer has an error. */
  "browser-state": z.object({
    tabId: z.string(),
    loading: z.boolean().optional(),
    error: z.string().nullable().optional(),
    url: z.string().optional(),
    title: z.string().optional(),
    canGoBack: z.boolean().optional(),
    canGoForward: z.boolean().optional(),
  }),
  /** The person has pressed the shortcut for closing a tab in a web page of the panel. */
  "tab-close-pressed": bare,
  "speech-text": z.object({ sessionId: z.string(), text: z.string() }),
  /** `failure` is the reason for people, if the recognition has failed. */
  "speech-ended": z.object({ sessionId: z.string(), failure: z.string().optional() }),
  "tessary-state": z.object({ state: z.enum(["loading", "ready", "failed"]), error: z.string().optional() }),
  "tessary-reload-requested": z.object({ currentUrl: z.string().nullable() }),
  "pet-state": z.object({ enabled: z.boolean() }),
  /** The pet has just started, and needs the current state from the page. */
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
