/** The contract between the supervisor and the programs that start it. The supervisor's own program is `main.ts`. */
export {
  type ControlAddress,
  type ControlRequest,
  encodeRecoveryContext,
  isPipeGone,
  type NativeHostCommandResult,
  type RecoveryContext,
  requestNativeServiceHostCommand,
} from "./contract/control.ts";
export { type JsonRecord, parseJsonRecord, readJsonRecord, removeFile } from "./contract/json-file.ts";
export { removePipe } from "./contract/pipe-name.ts";
export { isPidAlive, waitForPidExit } from "./contract/processes.ts";
export {
  builtFiles,
  certificatePath,
  hostLogFolder,
  type Place,
  RUN_FILES,
  stateFolder,
} from "./contract/run-files.ts";
export { readShutdownMarkerPid, shutdownMarkerPath, writeShutdownMarker } from "./contract/shutdown-marker.ts";
