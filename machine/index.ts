/** What all processes need of the computer: safe writing and locking of files, hashes, threads and the network. */
export { cfbKind } from "./files/compound-file.ts";
export { captureDiskStamp, type DiskStamp, isRewritten, sameStamp } from "./files/disk-stamp.ts";
export {
  type DocumentIdentity,
  StableDocumentSource,
} from "./files/document-source.ts";
export {
  type StepHooks,
  syncDirectory,
  syncDirectoryStrictly,
  truncateDurably,
  withOpenFile,
  writePrivateFile,
} from "./files/durable-file.ts";
export { DocumentOwnershipError, DocumentSourceError } from "./files/errors.ts";
export {
  type CommitOptions,
  FileReplaceError,
  FileReplaceGuard,
  type FileReplaceStep,
  type PreparedReplacement,
  type ReplaceTarget,
  removeAbandonedReplacements,
} from "./files/file-replace.ts";
export {
  hasLostFolder,
  isWriteProtected,
  liesIn,
  makePrivateFolder,
  PRIVATE_FILE_MODE,
  PRIVATE_FOLDER_MODE,
  removeQuietly,
  setMode,
  unlessMissing,
  wayFrom,
} from "./files/file-system.ts";
export { imageType, readImageHeader } from "./files/image-header.ts";
export { audioSampleFormats, unplayableAudioCodec } from "./files/mp4-audio.ts";
export { causesOf, type WriteObstacle, writeFailureCode, writeObstacle } from "./files/obstacles.ts";
export {
  type DocumentOwner,
  type DocumentOwnershipGuard,
  MAIN_PROCESS_SURFACE,
  OsDocumentOwnershipGuard,
  type OwnershipLease,
} from "./files/ownership-guard.ts";
export { liesInFolder, type SaveAsTarget, type SaveGrant, WorkspaceSavePolicy } from "./files/save-policy.ts";
export { writeBytesAtomically, writeDurableJson } from "./files/whole-files.ts";
export { hostOf, isBlockedHostName, isBlockedRemoteAddress } from "./network/blocked-addresses.ts";
export { headerOf, isLocalRequest, LOCAL_SERVER, readBody, tokenMatches } from "./network/local-requests.ts";
export {
  type PinnedNetwork,
  publicAddressOf,
  SYSTEM_NETWORK,
} from "./network/pinned-network.ts";
export {
  type Download,
  DownloadError,
  type DownloadErrorCode,
  downloadFromPublicHost,
} from "./network/public-download.ts";
export { fetchRemoteImageBytes } from "./network/remote-image.ts";
export { isSha256, sha256, sha256OfFile } from "./sha256.ts";
export { startThread, WorkThread } from "./work-thread.ts";
