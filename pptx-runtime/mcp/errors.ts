/** The server's refusals, and how failures are described to clients. */

import { type WriteObstacle, writeObstacle } from "../../machine/index.ts";
import { CodedError, compact, errorCode, errorMessage } from "../../shared/index.ts";
import { GuidedError } from "../ops/index.ts";
import { SchedulerError, SlidesWorkspaceError } from "../workspace/index.ts";

type SessionErrorCode =
  | "CAPABILITY_INVALID"
  | "CAPABILITY_EXPIRED"
  | "BINDING_INVALID"
  | "PPTX_DOCUMENT_CLOSED"
  | "DOCUMENT_BINDING_CHANGED"
  | "EXPECTED_REVISION_REQUIRED"
  | "RUN_ALREADY_ACTIVE"
  | "RUN_NOT_ACTIVE"
  | "RUN_ROLLED_BACK";

export class LiveMcpSessionError extends CodedError<SessionErrorCode> {}

export class LivePptxHttpError extends CodedError {
  readonly status: number;

  constructor(status: number, code: string, message: string) {
    super(code, message);
    this.status = status;
  }
}

/** An editor surface of the main window. Its epoch rises whenever the surface is rebuilt. */
export interface SurfaceRef {
  readonly surfaceId: string;
  readonly surfaceEpoch: number;
}

export class PptxSurfaceUnavailableError extends LivePptxHttpError {
  /** The surface's present handle, under a new epoch. */
  readonly currentSurface: SurfaceRef | undefined;

  constructor({ surfaceId, surfaceEpoch }: SurfaceRef, currentSurface?: SurfaceRef) {
    const message = `The selected PPT surface ${surfaceId}@${surfaceEpoch} is no longer available`;
    super(409, "PPTX_SURFACE_UNAVAILABLE", message);
    this.currentSurface = currentSurface;
  }
}

export interface ErrorPayload {
  readonly code: string;
  readonly message: string;
  readonly currentSurface?: SurfaceRef;
}

const PUBLIC_KINDS = [LivePptxHttpError, LiveMcpSessionError, SlidesWorkspaceError, SchedulerError];

/** Explanations for a failed save. The deck is still open with all its edits, so the person can save it elsewhere. */
const NOT_WRITTEN: Readonly<Record<WriteObstacle, string>> = {
  PERMISSION_DENIED:
    "The file was not written: it is write-protected, or another program holds it. The edits are still there. Ask the user to save the deck under another name (文件 > 另存为), or to lift the protection.",
  NO_SPACE:
    "The file was not written: the disk is full. The edits are still there. Ask the user to make room, then save again.",
  PATH_UNAVAILABLE:
    "The file was not written: its folder is gone or can't be reached. The edits are still there. Ask the user to save the deck elsewhere (文件 > 另存为).",
};

export const CLOSED = { code: "PPTX_DOCUMENT_CLOSED", message: "The bound PPT document is closed" } as const;

/**
 * Describes an error. Requests that can't be met have a code and tell what to send instead. All other errors only have
 * a message.
 */
export function serverErrorPayload(error: unknown): ErrorPayload {
  // The person has closed the document during the call.
  if (errorCode(error) === "ACCESS_NOT_FOUND") return CLOSED;
  const obstacle = errorCode(error) === "PERSISTENCE_FAILED" ? writeObstacle(error) : undefined;
  const isPublic = error instanceof CodedError && PUBLIC_KINDS.some((kind) => error instanceof kind);
  const otherCode = error instanceof GuidedError ? "INVALID_REQUEST" : "INTERNAL_ERROR";
  const message = obstacle ? NOT_WRITTEN[obstacle] : errorMessage(error);
  const currentSurface = error instanceof PptxSurfaceUnavailableError ? error.currentSurface : undefined;
  return compact({ code: isPublic ? error.code : otherCode, message, currentSurface });
}

const STATUS_BY_CODE: Readonly<Record<string, number>> = {
  CAPABILITY_INVALID: 401,
  CAPABILITY_EXPIRED: 401,
  BINDING_INVALID: 409,
  PPTX_DOCUMENT_CLOSED: 409,
};

export function requestErrorStatus(error: unknown): number {
  return error instanceof LivePptxHttpError ? error.status : (STATUS_BY_CODE[serverErrorPayload(error).code] ?? 500);
}
