/** The names of the messages between a slides view and the main process, except for those that the router handles. */
export const NATIVE_SLIDES_EVENT_CHANNEL = "slides:workspace-event";
export const NATIVE_SLIDES_API_EVENT_CHANNEL = "slides:api-event";

export const CHANNELS_FROM_VIEW = {
  internalInvoke: "slides:internal-invoke",
  internalSend: "slides:internal-send",
  resourceIngress: "slides:resource-ingress",
  resourceEgress: "slides:resource-egress",
  snapshotResult: "slides:snapshot-result",
  taskCloseAction: "slides:task-close-action",
  factCheck: "slides:fact-check",
  selectionEdit: "slides:selection-edit",
  assistant: "slides:assistant",
  model: "slides:model",
  aiPreset: "slides:ai-preset",
} as const;

const TO_VIEW = {
  bootstrap: "slides:bootstrap",
  internalEvent: "slides:internal-event",
  pictures: "slides:pictures",
  snapshotRequest: "slides:snapshot-request",
  taskCloseState: "slides:task-close-state",
  autoSavePreference: "slides:autosave-preference",
  autosaveConflict: "slides:autosave-conflict",
} as const;

export const SLIDES_CHANNELS = { ...CHANNELS_FROM_VIEW, ...TO_VIEW };

export const PPTX_ATTACHMENT_CHANNELS = {
  pick: "slides:attachments:pick",
  addDropped: "slides:attachments:add-dropped",
  addPastedImage: "slides:attachments:add-pasted-image",
  readText: "slides:attachments:read-text",
  readImage: "slides:attachments:read-image",
  registerDrop: "slides:attachments:register-drop",
} as const;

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
