import { CodedError } from "../../../shared/index.ts";

type NativeServiceHostErrorCode =
  | "NATIVE_SERVICE_HOST_MISSING"
  | "NATIVE_SERVICE_HOST_UNSUPPORTED"
  | "NATIVE_SERVICE_HOST_SPAWN_FAILED"
  | "NATIVE_SERVICE_HOST_EXITED_EARLY"
  | "NATIVE_SERVICE_HOST_SUSPECTED_EXTERNAL_KILL"
  | "NATIVE_SERVICE_STATE_INVALID"
  | "NATIVE_SERVICE_HOST_RECOVERY_BLOCKED"
  | "NATIVE_DPAPI_HELPER_FAILED";

export class NativeServiceHostError extends CodedError<NativeServiceHostErrorCode> {}
