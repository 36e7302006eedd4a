/** The channels between a workbook's view and the main process. */

/** Requests of the view, which are answered. */
const REQUESTS = [
  "selectWorkbook",
  "readWorkbookRange",
  "readWorkbookRanges",
  "readWorkbookFormulas",
  "recalcWorkbook",
  "readWorkbookMedia",
  "readPivotDefinition",
  "closeWorkbook",
  "saveWorkbookEdits",
  "beginSaveEditsTransfer",
  "sendSaveEditsChunk",
  "abortSaveEditsTransfer",
  "writeRecoveryCopy",
  "autoRenameWorkbook",
  "hasLostFile",
  "getSaveHandoffSource",
  "saveWorkbookHandoff",
  "acceptSavedBaseline",
  "discardSavedCandidate",
  "getSaveStatus",
  "saveWorkbookForResidentClose",
  "transferResidentSaveEdits",
  "exportPdf",
  "openExportedPdf",
  "openExternalLink",
  "readLocalImage",
  "fetchImage",
  "pickAttachments",
  "addAttachmentPaths",
  "addPastedImage",
  "readAttachment",
  "readAttachmentImage",
  "listCaptureSources",
  "captureSource",
  "consumeNewBlankWorkbook",
  "hasQueuedWorkbook",
  "listRecentWorkbooks",
  "queueWorkbook",
  "getLanguage",
  "getTheme",
  "getUiScale",
  "requestFactCheck",
  "readClipboard",
  "writeClipboard",
  "recordClipboardInput",
  "recordFactCheckInput",
  "replyAgentRequest",
  "notifyAgentReady",
  "notifyWorkbookOpened",
] as const;

/** Messages of the view, which are not answered. */
const NOTICES = [
  "notifyPendingEdits",
  "notifyCopies",
  "reportChangesTold",
  "reportCloseSaveResult",
  "replyRecoveryPrompt",
  "reportResidentCloseReply",
] as const;

/** Events of the main process. */
const EVENTS = [
  "languageChanged",
  "themeChanged",
  "uiScaleChanged",
  "chromePressed",
  "menuAction",
  "workbookRenamed",
  "changesRequest",
  "closeSaveRequest",
  "recoveryPrompt",
  "residentCloseRequest",
  "agentRequest",
  "agentHandshake",
  "agentInvalidated",
  "workbookResynced",
  "agentResyncFailed",
] as const;

export type WorkbookRequest = (typeof REQUESTS)[number];
export type WorkbookNotice = (typeof NOTICES)[number];
export type WorkbookEvent = (typeof EVENTS)[number];

const channelOf = <Name extends string>(name: Name) => `workbook:${name}` as const;

function channelsOf<const Name extends string>(names: readonly Name[]) {
  return Object.fromEntries(names.map((name) => [name, channelOf(name)])) as {
    readonly [Key in Name]: `workbook:${Key}`;
  };
}

/** The channels by the names of the messages. */
export const WORKBOOK_CHANNELS = channelsOf([...REQUESTS, ...NOTICES, ...EVENTS]);

/** The channels on which a workbook's view may send. */
export const WORKBOOK_VIEW_CHANNELS: readonly string[] = [...REQUESTS, ...NOTICES].map(channelOf);
