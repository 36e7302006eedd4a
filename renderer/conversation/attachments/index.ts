/** The files that people attach to messages, in the composer and in messages that were sent. */
export { classifyComposerFiles } from "./accepted-files.ts";
export {
  addAttachments,
  followAttachmentDrafts,
  hasUnfinishedAttachments,
  removeAttachmentsNamed,
  restoreAttachments,
  takeAttachments,
  useHasAttachments,
  useUploadedAttachments,
} from "./draft.ts";
export { DraftAttachments } from "./draft-attachments.tsx";
export { FilePicker } from "./file-picker.tsx";
export { attachFiles, attachPasted } from "./intake.ts";
export { SentAttachments } from "./sent-attachments.tsx";
