/** The names of all messages between a slides view and the main process, but for those of the public methods. */
import { PUBLIC_SLIDES_API_METHOD_MANIFEST, SLIDES_CHANNEL_PREFIX } from "../methods/manifest.ts";

/**
 * Code uses the keys, while the values are what travels, and the two differ: `beginClose` is sent
 * as "begin-close-access" after the prefix. The prefix comes from the manifest's module, so both
 * sides of a message must take their names from here.
 */
export const SLIDES_CONTROL_CHANNELS = {
  open: `${SLIDES_CHANNEL_PREFIX}open`,
  resume: `${SLIDES_CHANNEL_PREFIX}resume`,
  query: `${SLIDES_CHANNEL_PREFIX}query`,
  updateView: `${SLIDES_CHANNEL_PREFIX}update-view`,
  beginClose: `${SLIDES_CHANNEL_PREFIX}begin-close-access`,
  resolveClose: `${SLIDES_CHANNEL_PREFIX}resolve-close-access`,
  continueClose: `${SLIDES_CHANNEL_PREFIX}continue-close-access`,
  cancelClose: `${SLIDES_CHANNEL_PREFIX}cancel-close-access`,
} as const;

export const NATIVE_SLIDES_CONTROL_CHANNELS: readonly string[] = Object.values(SLIDES_CONTROL_CHANNELS);
/**
 * Taken from the manifest, so a public method added there also enters NATIVE_SLIDES_CHANNELS and
 * the bridge's list with no change here.
 */
export const NATIVE_SLIDES_API_CHANNELS = PUBLIC_SLIDES_API_METHOD_MANIFEST.map(({ channel }) => channel);
/** What the router answers. */
export const NATIVE_SLIDES_CHANNELS = [...NATIVE_SLIDES_CONTROL_CHANNELS, ...NATIVE_SLIDES_API_CHANNELS];

/**
 * The two event channels stay out of NATIVE_SLIDES_CHANNELS, and so out of the list on which a
 * view may speak.
 */
export const NATIVE_SLIDES_EVENT_CHANNEL = "slides:workspace-event";
export const NATIVE_SLIDES_API_EVENT_CHANNEL = "slides:api-event";

/**
 * Which group a channel is put in matters: every value here goes into SLIDES_BRIDGE_CHANNELS.
 */
const FROM_VIEW = {
  internalInvoke: "slides:internal-invoke",
  internalSend: "slides:internal-send",
  resourceIngress: "slides:resource-ingress",
  resourceEgress: "slides:resource-egress",
  snapshotResult: "slides:snapshot-result",
  taskCloseAction: "slides:task-close-action",
  factCheck: "slides:fact-check",
  selectionEdit: "slides:selection-edit",
  aiPreset: "slides:ai-preset",
} as const;

/**
 * These are left out of SLIDES_BRIDGE_CHANNELS, so moving an entry to the group above would let a
 * view speak on it.
 */
const TO_VIEW = {
  bootstrap: "slides:bootstrap",
  internalEvent: "slides:internal-event",
  pictures: "slides:pictures",
  snapshotRequest: "slides:snapshot-request",
  taskCloseState: "slides:task-close-state",
  autoSavePreference: "slides:autosave-preference",
  autosaveConflict: "slides:autosave-conflict",
} as const;

/**
 * The merge loses the direction of each channel. Keys must differ between the two groups, or the
 * later spread would replace the earlier name.
 */
export const SLIDES_CHANNELS = { ...FROM_VIEW, ...TO_VIEW };

/**
 * The whole group is spread into the bridge's list, so a new entry becomes open to views at once.
 */
export const PPTX_ATTACHMENT_CHANNELS = {
  pick: "slides:attachments:pick",
  addDropped: "slides:attachments:add-dropped",
  addPastedImage: "slides:attachments:add-pasted-image",
  readText: "slides:attachments:read-text",
  readImage: "slides:attachments:read-image",
  registerDrop: "slides:attachments:register-drop",
} as const;

/**
 * Also open to views as a whole. General keys such as `list` and `delete` need this object of
 * their own, since they are not merged into SLIDES_CHANNELS.
 */
export const PPTX_PROJECT_CHANNELS = {
  resolveChat: "slides:projects:resolve-chat",
  appendChat: "slides:projects:append-chat",
  loadChat: "slides:projects:load-chat",
  rebindChat: "slides:projects:rebind-chat",
  list: "slides:projects:list",
  create: "slides:projects:create",
  rename: "slides:projects:rename",
  delete: "slides:projects:delete",
  moveFile: "slides:projects:move-file",
  timeline: "slides:projects:timeline",
} as const;

/** Every channel on which a view may speak: the `channels` of its bridge. */
export const SLIDES_BRIDGE_CHANNELS: readonly string[] = [
  ...NATIVE_SLIDES_CHANNELS,
  ...[FROM_VIEW, PPTX_ATTACHMENT_CHANNELS, PPTX_PROJECT_CHANNELS].flatMap((group) => Object.values(group)),
];
