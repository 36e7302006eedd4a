/** All requests that a page of the main window can send to the desktop. */
import { z } from "zod";
import { surfaceHandle } from "../surfaces/index.ts";
import {
  desktopPetActionResultSchema,
  desktopPetInteractionItemSchema,
  desktopPetTaskItemsSchema,
  petProgressSchema,
} from "./pet.ts";
import {
  documentCoverSchema,
  ifValid,
  pageDiagnosticSchema,
  petStateSchema,
  recoverySnapshotSchema,
  rectangleSchema,
  startupStateSchema,
  systemInfoSchema,
  WEB_RESUME_OUTCOMES,
  windowStateSchema,
} from "./records.ts";

export interface RequestRow {
  readonly payload: z.ZodType;
  readonly data: z.ZodType;
  /**
   * The message of INVALID_PAYLOAD, in which `<name>` stands for the method. If it is left out, the message is the
   * schema's first error.
   */
  readonly invalid?: string;
}

const nothing = z.void();
/** The payload of methods that have none. Anything that is sent is ignored. */
const ignored = z.void().catch(undefined);
const text = z.string().min(1);
const enabled = z.object({ enabled: z.boolean() });
const visible = z.object({ visible: z.boolean() });
/** The local API's answer, which is returned unchanged. */
const apiAnswer = z.record(z.string(), z.unknown());
const excelOutcome = z.object({
  succeeded: z.boolean(),
  /** "ready", or "restart-required" if Excel is already running. */
  status: z.string().optional(),
  errorCode: z.string().optional(),
  completed: z.boolean().optional(),
});

const speechCapabilities = z.object({ supported: z.boolean(), nativeEngine: z.boolean() });

const command = { payload: ignored, data: nothing };
const query = <Data extends z.ZodType>(data: Data) => ({ payload: ignored, data });
const order = <Payload extends z.ZodType>(payload: Payload) => ({ payload, data: nothing });

const PNG_NEEDED = "需要有效的 PNG 图片";
const NO_RECOVERY_ID = "desktopRecoveryId must be a non-empty string";
const NO_GENERATION = "generation must be a number";

const NO_TASK = "update.install requires { taskId: ^version-… }";
const NO_TOKEN = "update.install requires { handoffToken: 43-char }";
const TASK_ID_RE = /^version-\d[\w.+-]{0,63}$/;
/** 32 bytes in base64url. */
const HANDOFF_TOKEN_RE = /^[\w-]{43}$/;

export const DESKTOP_REQUESTS = {
  "window.minimize": command,
  "window.toggleMaximize": query(windowStateSchema),
  /** Has the same effect as the system's close button: the close action decides what happens. */
  "window.close": command,
  "window.quit": command,
  "window.restart": command,
  "window.getState": query(windowStateSchema),
  "window.bringToFront": command,
  /**
   * Returns the keyboard to the document from which the page took it, unless the person has used the page since this
   * time.
   */
  "window.returnKeys": order(z.object({ usedAt: z.number() })),
  "window.openIncognito": { ...order(z.object({ url: text })), invalid: "<name> requires { url: string }" },

  "app.ping": query(z.literal("pong")),
  "app.getStartupState": query(startupStateSchema.nullable()),
  /** Sent once by each document after it has subscribed. Activations wait for it. */
  "app.listenersReady": command,
  /** A code that can be used once. The page exchanges it for its session at the backend's login callback. */
  "login.requestCode": query(z.object({ code: z.string(), state: z.string() })),

  "notification.show": order(
    z.object({
      title: ifValid(z.string()),
      body: ifValid(z.string()),
      threadId: ifValid(z.string()),
      action: ifValid(z.enum(["evolution-suggestions", "evolution-changelog"])),
      skillName: ifValid(z.string()),
      force: ifValid(z.boolean()),
    }),
  ),
  /** "ask", "minimize" or "exit". Any other value is kept, and has the effect of "ask". */
  "closeAction.get": query(z.string()),
  "closeAction.set": { ...order(z.object({ value: z.string() })), invalid: "<name> requires { value }" },
  "fontScale.get": query(z.number()),
  "fontScale.set": {
    payload: z.object({ value: z.number() }),
    data: z.number(),
    invalid: "<name> requires { value: number }",
  },
  "autoStart.get": query(enabled),
  "autoStart.set": { payload: enabled, data: enabled, invalid: "<name> requires { enabled: boolean }" },
  "preventSleep.enable": query(enabled),
  "preventSleep.disable": query(enabled),
  "preventSleep.get": query(enabled),

  "clipboard.writeText": { ...order(z.object({ text })), invalid: "<name> requires { text: string }" },
  "clipboard.readText": query(z.object({ text: z.string() })),
  "image.copyPng": { ...order(z.object({ dataUrl: z.string() })), invalid: PNG_NEEDED },
  "image.savePng": {
    payload: z.object({ dataUrl: z.string(), filename: ifValid(z.string()) }),
    data: z.object({ cancelled: z.boolean() }),
    invalid: PNG_NEEDED,
  },
  /**
   * Saves a document where the person chooses. The content is the file's text, except for "docx", which is base64, and
   * for "pdf", which is the HTML to be printed.
   */
  "document.save": {
    payload: z.object({ format: z.enum(["html", "md", "docx", "pdf"]), name: z.string(), content: text }),
    data: z.object({ cancelled: z.boolean(), savedId: z.int().optional() }),
  },
  /** Opens the document with the system's program for it. */
  "document.openSaved": order(z.object({ savedId: z.int() })),
  /** Saves a file that exists only in the page in the person's downloads folder, under a free name. */
  "download.save": {
    payload: z.object({ name: text, content: z.instanceof(Uint8Array) }),
    data: z.object({ path: text }),
  },
  /**
   * Asks whether the page may read files. Both lists contain some of the given paths. They are empty if there are no
   * such checks.
   */
  "upload.screen": {
    payload: z.object({ paths: z.array(text) }),
    data: z.object({ classified: z.array(z.string()), sensitive: z.array(z.string()) }),
  },
  "diagnostics.log": order(pageDiagnosticSchema.catch({})),
  /** A PNG as base64, without a prefix. */
  "diagnostics.captureWindow": query(z.string()),
  "diagnostics.getSystemInfo": query(systemInfoSchema),
  "microphone.openSettings": command,
  "microphone.requestAccess": query(z.object({ granted: z.boolean(), status: z.string() })),
  "speech.getCapabilities": query(speechCapabilities),
  /** The events "speech-text" and "speech-ended" follow. */
  "speech.start": { payload: z.object({ sessionId: text, language: text }), data: speechCapabilities },
  "speech.stop": order(z.object({ sessionId: text })),

  /** Lets the person pick the file, since pages can't name a path. */
  "pptx.open": {
    payload: z.strictObject({}).optional(),
    data: z.object({
      status: z.enum(["opened", "cancelled"]),
      surface: surfaceHandle.optional(),
    }),
    invalid: "<name> accepts no path or selector",
  },
  /** Creates a presentation or workbook, which has no file until the person saves it. */
  "documents.create": order(z.object({ kind: z.enum(["pptx", "xlsx"]) })),
  /**
   * Lets the person pick a presentation or a workbook. Returns false if they cancel. If they pick another kind of file
   * and want it in a conversation, the file is returned.
   */
  "documents.open": query(z.union([z.boolean(), z.object({ name: text, content: z.instanceof(Uint8Array) })])),
  /** The recent documents, the latest first. Only those in threads have a path. The others are found by their ids. */
  "documents.listRecent": query(
    z.array(
      z.intersection(
        z.object({ id: text, name: z.string(), modifiedAt: z.number() }),
        z.union([z.object({ folder: z.string() }), z.object({ threadId: text, path: text })]),
      ),
    ),
  ),
  /**
   * Opens a document by its id, or by the path that a page knows from an editor beside it. Returns false if the file no
   * longer exists or isn't a recent document.
   */
  "documents.openRecent": {
    payload: z.union([z.strictObject({ id: text }), z.strictObject({ path: text })]),
    data: z.boolean(),
  },
  /** Copies any file of a thread to a place that the person chooses. Returns false if they cancel. */
  "documents.saveCopy": { payload: z.object({ path: text }), data: z.boolean() },
  /**
   * The first slide or the first cells of a recent document or a thread's file, for a preview. Null if there is nothing
   * to show.
   */
  "documents.cover": {
    payload: z.union([z.strictObject({ id: text }), z.strictObject({ path: text })]),
    data: documentCoverSchema.nullable(),
  },
  /**
   * Lets the person pick a folder. The backend may refuse it with a sentence for people. There is no result if the
   * person cancels.
   */
  "workspace.choose": query(z.object({ workspaceId: z.string().optional(), refusal: z.string().optional() })),
  /** `hasDownload`: this build has the address of the download page. */
  "pyxant.detect": query(z.object({ installed: z.boolean(), hasDownload: z.boolean() })),
  "pyxant.launch": order(ifValid(z.object({ installed: ifValid(z.boolean()) }))),
  "sites.localThumbnail": {
    payload: z.object({
      appId: z.string(),
      codeVersion: z.unknown().optional(),
      snapshot: z.unknown().optional(),
      snapshotVersion: z.unknown().optional(),
      pollOnly: ifValid(z.boolean()),
      userId: ifValid(z.string()),
      sessionId: ifValid(z.string()),
    }),
    data: apiAnswer,
  },

  "tessary.open": order(
    z.object({ url: z.string(), rect: rectangleSchema, visible: ifValid(z.boolean()), force: ifValid(z.boolean()) }),
  ),
  "tessary.setBounds": order(rectangleSchema),
  "tessary.setVisible": order(visible),
  /** A PNG as a data URL. Null if there is no view. */
  "tessary.capture": query(z.string().nullable()),
  "tessary.close": order(ifValid(z.object({ clearSession: ifValid(z.boolean()) }))),
  /** Also returns the page of the service that the person has reached. */
  "tessary.getSessionReady": query(z.object({ sessionReady: z.boolean(), currentUrl: z.string().nullable() })),

  "browser.open": order(
    z.object({ tabId: z.string(), url: z.string(), rect: rectangleSchema, visible: ifValid(z.boolean()) }),
  ),
  "browser.setBounds": order(z.object({ tabId: z.string(), rect: rectangleSchema })),
  "browser.command": order(
    z.object({
      tabId: z.string(),
      command: z.enum(["back", "forward", "reload", "navigate"]),
      url: ifValid(z.string()),
    }),
  ),
  "browser.close": order(z.object({ tabId: z.string() })),
  "browser.closeAll": command,
  "browser.setVisible": order(visible),

  "officeAddin.getStatus": query(apiAnswer),
  "officeAddin.provision": query(apiAnswer),
  "officeAddin.syncManifest": query(apiAnswer),
  "officeAddin.remove": query(apiAnswer),
  "officeAddin.launchExcel": query(excelOutcome),
  "officeAddin.restartExcel": query(excelOutcome),

  "pet.getState": query(petStateSchema),
  "pet.setEnabled": { payload: z.boolean(), data: petStateSchema, invalid: "Expected a boolean" },
  "pet.publishProgress": order(petProgressSchema.nullable()),
  "pet.publishActivity": order(z.boolean()),
  "pet.publishTaskPopup": order(desktopPetTaskItemsSchema),
  /** The time at which the person sent a message, in milliseconds. */
  "pet.resumeTaskPopup": order(z.int()),
  /** Removes the last question if the new one is null or can't be shown by the pet. */
  "pet.publishInteraction": order(desktopPetInteractionItemSchema.nullable().catch(null)),
  "pet.publishActionResult": order(desktopPetActionResultSchema),

  "closeDialog.submit": order(
    z.object({ action: z.enum(["quit", "tray"]).catch("tray"), dontAskAgain: z.boolean().catch(false) }),
  ),
  "pellix.openWebsite": command,
  /** The task has the version. The token comes from the backend, and is valid for one request. */
  "update.install": order(
    z.object(
      {
        taskId: z.string(NO_TASK).regex(TASK_ID_RE, NO_TASK),
        handoffToken: z.string(NO_TOKEN).regex(HANDOFF_TOKEN_RE, NO_TOKEN),
      },
      NO_TASK,
    ),
  ),

  "recovery.getState": query(recoverySnapshotSchema),
  "recovery.handshake": {
    payload: z.object({
      generation: z.number(),
      clientVersion: ifValid(z.string()),
      mainContentReady: ifValid(z.literal(true)),
      socketState: ifValid(z.string()),
    }),
    data: z.object({ accepted: z.boolean(), complete: z.boolean() }),
    invalid: NO_GENERATION,
  },
  "recovery.acknowledgeResume": {
    payload: z.object(
      {
        desktopRecoveryId: z.string(NO_RECOVERY_ID).min(1, NO_RECOVERY_ID),
        outcome: z.enum(WEB_RESUME_OUTCOMES, `outcome must be one of ${WEB_RESUME_OUTCOMES.join("/")}`),
      },
      NO_RECOVERY_ID,
    ),
    data: z.object({ accepted: z.boolean() }),
  },
  "recovery.retryRenderer": query(z.object({ reloaded: z.literal(true) })),
  "recovery.requestBackendRecovery": query(z.object({ restarting: z.literal(true) })),
  "recovery.exportDiagnostics": query(z.object({ path: z.string() })),
} as const satisfies Record<string, RequestRow>;

export type DesktopMethod = keyof typeof DESKTOP_REQUESTS;
/** The payload that a page sends, and the one that the method's handler receives after validation. */
export type DesktopPayload<Method extends DesktopMethod> = z.output<(typeof DESKTOP_REQUESTS)[Method]["payload"]>;
export type DesktopData<Method extends DesktopMethod> = z.output<(typeof DESKTOP_REQUESTS)[Method]["data"]>;
