/** Starts and controls the built program, for tests, benchmarks and screenshots. */

export {
  draftAttachments,
  dragAttachments,
  fileCards,
  pastePicture,
  pickAttachments,
  uploadsEnded,
} from "./attachments.ts";
export { type ChannelCloud, offerChannels, offerMemory } from "./channels.ts";
export { CHAT_API_KEY, Chat, startChat, startChatWithoutModel } from "./chat.ts";
export { hurriedClock } from "./clock.ts";
export {
  answerPolicy,
  offerFeatures,
  offerWishes,
  startDocumentService,
  type WallEntry,
} from "./cloud.ts";
export {
  addModel,
  changeSetting,
  fillModelForm,
  fillOpenModelForm,
  openAddition,
  openMorePage,
  openSettings,
  pickFromMenu,
  pickFromThreadMenu,
  pickFromUserMenu,
  sidebarOf,
  threadListOf,
} from "./conversation.ts";
export { freePort } from "./free-port.ts";
export { Launcher, restart, startLauncher, startToSplash } from "./launcher.ts";
export { startLoneBackend } from "./lone-backend.ts";
export { scriptedKeyStore, startScriptedModel } from "./models.ts";
export { dialogClosed, noticed, shownInPassing } from "./notices.ts";
export { closeDialogOf, closePanelTab, editorInPanel, panelOf, panelTab, shownPath, surfacesOf } from "./panel.ts";
export { petOf, WITH_PET } from "./pet.ts";
export { Home, Program, type ProgramOptions } from "./program.ts";
export { interceptRequests } from "./requests.ts";
export { offerShares, SHARE_URL } from "./shares.ts";
export { nextEditor, nextSlidesPage, openDeck, type SlidePoint, SlidesEditor, startSlides } from "./slides.ts";
export { addDictation, offerSpeech, plugInMicrophone } from "./speech.ts";
export { START_PATIENCE_MS, until } from "./waiting.ts";
export { answerDialog, compose, pickPath, pointAt, pressClose, resizeWindow } from "./window.ts";
export {
  chooseColumnChart,
  gridHasKeys,
  insertColumnChart,
  openFromWorkbook,
  shownWorkbook,
  workbookInPanel,
  workbookWithKeys,
} from "./workbooks.ts";
