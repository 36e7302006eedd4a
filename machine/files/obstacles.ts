/** Finds out why a file could not be written, in terms that help people to solve the problem. */
import { errorCode, isOneOf, isRecord } from "../../shared/index.ts";

/** The reasons with the system's error codes for them. */
const OBSTACLES = [
  ["PERMISSION_DENIED", ["EACCES", "EPERM", "EROFS", "EBUSY"]],
  ["NO_SPACE", ["ENOSPC", "EDQUOT"]],
  ["PATH_UNAVAILABLE", ["ENOENT", "ENOTDIR", "ENODEV"]],
] as const;

export type WriteObstacle = (typeof OBSTACLES)[number][0];

/** The reason why a file couldn't be written: the innermost system error with a known code. */
export function writeObstacle(error: unknown): WriteObstacle | undefined {
  const named = (code: string | undefined) => OBSTACLES.find(([own, aliases]) => isOneOf(code, [own, ...aliases]))?.[0];
  return causesOf(error)
    .map((cause) => named(errorCode(cause)))
    .findLast(Boolean);
}

/** The code of an error. If it only says that writing has failed, the reason is returned instead. */
export function writeFailureCode(error: unknown): string | undefined {
  const code = errorCode(error);
  return code === "PERSISTENCE_FAILED" ? (writeObstacle(error) ?? code) : code;
}

/** An error with its causes, from the outermost to the innermost. Circular causes are supported. */
export function causesOf(error: unknown): unknown[] {
  const causes = new Set<unknown>();
  for (let link = error; isRecord(link) && !causes.has(link); link = link.cause) causes.add(link);
  return [...causes];
}
