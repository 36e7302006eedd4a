/** What a workbook's page needs from the program: its appearance, its window, pictures and files. */
import { z } from "zod";
import { MIB } from "../../shared/index.ts";
import {
  localImageRequestSchema,
  parseOrRefuse,
  parseResidentCloseReply,
  parseResidentCloseRequest,
  recoveryPromptReplySchema,
  recoveryPromptSchema,
  type WorkbookBridge,
  type WorkbookTheme,
  workbookExportPdfRequestSchema,
} from "../../shared/workbook/index.ts";
import { type Line, unchecked } from "./line.ts";

type Environment = Pick<
  WorkbookBridge,
  | "getLanguage"
  | "onLanguageChanged"
  | "getTheme"
  | "onThemeChanged"
  | "getUiScale"
  | "onUiScaleChanged"
  | "onChromePressed"
  | "clipboard"
  | "notifyCopies"
>;

export function createEnvironment({ ask, tell, on }: Line): Environment {
  return {
    getLanguage: () => ask("getLanguage"),
    onLanguageChanged: on("languageChanged", unchecked<string>),
    getTheme: () => ask("getTheme"),
    onThemeChanged: on("themeChanged", unchecked<WorkbookTheme>),
    getUiScale: () => ask("getUiScale"),
    onUiScaleChanged: on("uiScaleChanged", unchecked<number>),
    onChromePressed: on("chromePressed", unchecked<void>),
    clipboard: {
      read: () => ask("readClipboard"),
      write: (content) => ask("writeClipboard", content),
    },
    notifyCopies: (count) => tell("notifyCopies", count),
  };
}

type Closing = Pick<
  WorkbookBridge,
  | "onMenuAction"
  | "onWorkbookRenamed"
  | "notifyPendingEdits"
  | "onChangesRequest"
  | "reportChangesTold"
  | "onCloseSaveRequest"
  | "reportCloseSaveResult"
  | "onRecoveryPrompt"
  | "replyRecoveryPrompt"
  | "onResidentCloseRequest"
  | "reportResidentCloseReply"
>;

export function createClosing({ tell, on }: Line): Closing {
  return {
    onMenuAction: on("menuAction", unchecked<string>),
    onWorkbookRenamed: on("workbookRenamed", unchecked<string>),
    notifyPendingEdits(count) {
      if (Number.isFinite(count) && count >= 0) tell("notifyPendingEdits", Math.floor(count));
    },
    onChangesRequest: on("changesRequest", unchecked<void>),
    reportChangesTold: () => tell("reportChangesTold"),
    onCloseSaveRequest: on("closeSaveRequest", unchecked<boolean>),
    reportCloseSaveResult: (saved) => tell("reportCloseSaveResult", saved === true),
    onRecoveryPrompt: on("recoveryPrompt", (prompt) => recoveryPromptSchema.parse(prompt)),
    replyRecoveryPrompt: (restore, promptId) =>
      tell("replyRecoveryPrompt", recoveryPromptReplySchema.parse({ promptId, restore })),
    onResidentCloseRequest: on("residentCloseRequest", parseResidentCloseRequest),
    reportResidentCloseReply: (reply) => tell("reportResidentCloseReply", parseResidentCloseReply(reply)),
  };
}

type Files = Pick<
  WorkbookBridge,
  | "exportPdf"
  | "openExportedPdf"
  | "openExternalLink"
  | "readLocalImage"
  | "fetchImage"
  | "pathForFile"
  | "pickAttachments"
  | "addAttachmentPaths"
  | "addPastedImage"
  | "readAttachment"
  | "readAttachmentImage"
  | "listCaptureSources"
  | "captureSource"
>;

const link = z.string().regex(/^(https?:\/\/|mailto:)/);
const imageUrl = z
  .string()
  .max(2048)
  .regex(/^https?:\/\//i);
const path = z.string().min(1).max(1024);
const paths = z.array(path).min(1).max(50);
const pastedBytes = z.instanceof(ArrayBuffer).refine(({ byteLength }) => byteLength > 0 && byteLength <= 64 * MIB);
const extensionText = z.string().min(1).max(8);
const textRequest = z.tuple([z.string(), z.number(), z.number()]);
const captureRequest = z.looseObject({ id: z.string().min(1) });

export function createFiles({ ask, host }: Line): Files {
  /** The paths of files that the person has given to the page. Others can't be attached. */
  const givenPaths = new Set<string>();
  const attachable = () => paths.refine((named) => named.every((each) => givenPaths.has(each)));
  return {
    exportPdf: async (request) =>
      ask("exportPdf", parseOrRefuse(workbookExportPdfRequestSchema, request, "Invalid PDF export request.")),
    openExportedPdf: (path) => ask("openExportedPdf", path),
    openExternalLink: async (url) =>
      ask("openExternalLink", parseOrRefuse(link, url, "Only http(s) and mail links can be opened.")),
    readLocalImage: async (request) =>
      ask("readLocalImage", parseOrRefuse(localImageRequestSchema, request, "Invalid local image request.")),
    fetchImage: async (url) => ask("fetchImage", parseOrRefuse(imageUrl, url, "Invalid image URL.")),
    async pathForFile(file) {
      const given = await host.pathForFile(file);
      givenPaths.add(given);
      return given;
    },
    pickAttachments: () => ask("pickAttachments"),
    addAttachmentPaths: async (given) =>
      ask("addAttachmentPaths", parseOrRefuse(attachable(), given, "Invalid attachment paths.")),
    addPastedImage: async (bytes, extension) =>
      ask(
        "addPastedImage",
        parseOrRefuse(pastedBytes, bytes, "Invalid pasted image data."),
        parseOrRefuse(extensionText, extension, "Invalid pasted image extension."),
      ),
    readAttachment: async (...request) =>
      ask("readAttachment", ...parseOrRefuse(textRequest, request, "Invalid attachment read request.")),
    readAttachmentImage: async (given) =>
      ask("readAttachmentImage", parseOrRefuse(z.string(), given, "Invalid attachment image request.")),
    listCaptureSources: () => ask("listCaptureSources"),
    captureSource: async (request) =>
      ask("captureSource", parseOrRefuse(captureRequest, request, "Invalid screen capture request.")),
  };
}
