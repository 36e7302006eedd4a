/** Finds out why a file could not be written, in terms that help people to solve the problem. */
import { errorCode, isOneOf, isRecord } from "../../shared/index.ts";

/** The reasons with the system's error codes for them. */
const OBSTACLES = [
  ["PERMISSION_DENIED", ["EACCES", "EPERM", "EROFS", "EBUSY"]],
  ["NO_SPACE", ["ENOSPC", "EDQUOT"]],
  ["PATH_UNAVAILABLE", ["ENOENT", "ENOTDIR", "ENODEV"]],
] as const;

export type WriteObstacle = (typeof OBSTACLES)[number][0];

/** The innermost that the system gave. */
export function writeObstacle(error: unknown): WriteObstacle | undefined {
  const named = (code: string | undefined) => OBSTACLES.find(([own, aliases]) => isOneOf(code, [own, ...aliases]))?.[0];
  return causesOf(error)
    .map((cause) => named(errorCode(cause)))
    .findLast(Boolean);
}

/** The error's code, but for a write that merely failed, what stood in its way. */
export function writeFailureCode(error: unknown): string | undefined {
  const code = errorCode(error);
  return code === "PERSISTENCE_FAILED" ? (writeObstacle(error) ?? code) : code;
}

/** Outermost first, and each once even if they run in a circle. */
export function causesOf(error: unknown): unknown[] {
  const causes = new Set<unknown>();
  for (let link = error; isRecord(link) && !causes.has(link); link = link.cause) causes.add(link);
  return [...causes];
}
