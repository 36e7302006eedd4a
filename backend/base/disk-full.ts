import { errorCode, errorMessage, isOneOf } from "../../shared/index.ts";

/** The database doesn't tell a full disk from a broken one. */
export function isDiskFull(error: unknown): boolean {
  return isOneOf(errorCode(error), ["ENOSPC", "EDQUOT"]) || /disk I\/O error|disk is full/.test(errorMessage(error));
}
