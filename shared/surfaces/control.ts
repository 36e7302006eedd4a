/**
 * All requests that the conversation page can make about its surfaces. Both the bridge and the router validate them
 * with this table.
 */
import { z } from "zod";
import { closeDialogAction, closeDialogRequest } from "./close-dialog.ts";
import { MAX_REASON_LENGTH, ofKind, positiveInteger, text } from "./fields.ts";
import {
  closeResult,
  controlEvent,
  hostSnapshot,
  layoutAck,
  overlayAck,
  recoveryAction,
  recoveryResult,
  type SurfaceControlEvent,
  selectionPicture,
  surfaceHandle as surface,
  surfaceBounds,
  surfaceCutout,
  surfaceSnapshot,
  translationSelection,
} from "./records.ts";

const key = text(128);
const error = text(2000).nullable();
const nothing = z.null();
const wasWaiting = z.boolean();

function ask<Fields extends z.ZodRawShape, Answer extends z.ZodType>(fields: Fields, answer: Answer) {
  return { fields: z.strictObject(fields), answer };
}

const CONTROLS = {
  snapshot: ask({}, hostSnapshot),
  /** Announces that such a document is visible and may be opened soon, probably with these bounds. */
  "expect-document": ask({ bounds: surfaceBounds.optional() }, nothing),
  "open-artifact": ask({ attestation: text(32_768) }, surfaceSnapshot),
  /** Whether the person is working in one of these editors. */
  "is-in-use": ask({}, z.boolean()),
  "attach-slot": ask(
    {
      surface,
      rendererEpoch: key,
      revision: positiveInteger,
      deviceScaleFactor: z.number().positive(),
      bounds: surfaceBounds,
    },
    layoutAck,
  ),
  /** Moves the keyboard focus to the editor, unless `focus` is false. */
  activate: ask({ surface, focus: z.boolean().optional() }, surfaceSnapshot),
  /** Saves the document as if the person had pressed the key in its editor. */
  save: ask({ surface }, nothing),
  deactivate: ask({ surface, reason: z.enum(["tab-hidden", "window-hidden"]) }, surfaceSnapshot),
  "begin-close": ask(
    { surface, reason: z.enum(["tab-close", "window-close", "replacement"]) },
    z.union([closeResult, ofKind("task-protected", {})]),
  ),
  /** Whether a running task currently prevents the surface from being replaced. */
  "is-task-protected": ask({ surface }, z.boolean()),
  "inspect-close": ask({ surface }, closeResult),
  "resolve-close": ask({ surface, decision: z.enum(["save", "discard", "cancel"]) }, closeResult),
  "continue-close": ask({ surface, action: z.enum(["wait", "cancel-operation"]) }, closeResult),
  "cancel-close": ask({ surface }, surfaceSnapshot),
  recover: ask({ surface, action: recoveryAction }, recoveryResult),
  /** Hides the editor, or only the area of the cutout. If the token already exists, its cutout is replaced. */
  "acquire-overlay": ask({ overlayToken: key, overlayKind: text(64), cutout: surfaceCutout.optional() }, overlayAck),
  "release-overlay": ask({ overlayToken: key }, overlayAck),
  "register-thread": ask({ surface, threadId: text(200) }, nothing),
  "reserve-send": ask({ surface, ownerKey: key, active: z.boolean() }, nothing),
  "translation-selection": ask({ surface }, translationSelection.nullable()),
  /** Describes for agents what the person sees and has selected. */
  "describe-view": ask({ surface }, text(2000).nullable()),
  "draw-selection": ask({ surface }, selectionPicture.nullable()),
  "complete-factcheck": ask({ requestId: key, ok: z.boolean(), error }, wasWaiting),
  "complete-translation": ask({ requestId: key, ok: z.boolean(), error }, wasWaiting),
  "complete-mcp-open": ask({ requestId: key, surface: surface.nullable(), error }, wasWaiting),
  /** Resolves when the person has chosen, or with null if the dialog was hidden or replaced before. */
  "show-close-dialog": ask({ dialog: closeDialogRequest }, closeDialogAction.nullable()),
  "hide-close-dialog": ask({ requestId: key }, nothing),
};

export type SurfaceControlKind = keyof typeof CONTROLS;

type SurfaceControlFields = {
  [Kind in SurfaceControlKind]: Kind extends "snapshot" | "is-in-use"
    ? unknown
    : z.infer<(typeof CONTROLS)[Kind]["fields"]>;
};
export type SurfaceControlData = { [Kind in SurfaceControlKind]: z.infer<(typeof CONTROLS)[Kind]["answer"]> };

export type SurfaceControlRequest<Kinds extends SurfaceControlKind = SurfaceControlKind> = {
  [Kind in Kinds]: { readonly kind: Kind } & SurfaceControlFields[Kind];
}[Kinds];

export type SurfaceControlReply<Kind extends SurfaceControlKind = SurfaceControlKind> =
  | { readonly protocolVersion: 1; readonly ok: true; readonly data: SurfaceControlData[Kind] }
  | { readonly protocolVersion: 1; readonly ok: false; readonly code: string; readonly message: string };

export interface SurfaceControl<Mode extends string = string> {
  readonly mode: Mode;
  /** A refusal is an ordinary reply. The promise is only rejected if the request or the reply is invalid. */
  invoke<Kind extends SurfaceControlKind>(
    request: { readonly kind: Kind } & SurfaceControlRequest<Kind>,
  ): Promise<SurfaceControlReply<Kind>>;
  onEvent(handler: (event: SurfaceControlEvent) => void): () => void;
}

/** The global variable `pptxSurface` of the conversation page, which uses it only in the mode "native-view". */
export type PptxSurfaceControl = SurfaceControl<"native-view" | "native-window" | "unavailable">;

/** The global variable `xlsxSurface` of the conversation page, for the mode "embedded". */
export type XlsxSurfaceControl = SurfaceControl<"embedded" | "unavailable">;

const anyRequest = z.looseObject({ kind: z.keyof(z.object(CONTROLS)) });
const version = { protocolVersion: z.literal(1) };
const anyReply = z.discriminatedUnion("ok", [
  z.strictObject({ ...version, ok: z.literal(true), data: z.unknown() }),
  z.strictObject({ ...version, ok: z.literal(false), code: text(64), message: text(MAX_REASON_LENGTH) }),
]);

export function isControlRequest(value: unknown): value is SurfaceControlRequest {
  const request = anyRequest.safeParse(value).data;
  if (!request) return false;
  const { kind, ...fields } = request;
  return CONTROLS[kind].fields.safeParse(fields).success;
}

export function isControlResponseFor<Kind extends SurfaceControlKind>(
  request: { readonly kind: Kind; readonly reason?: unknown },
  value: unknown,
): value is SurfaceControlReply<Kind> {
  const reply = anyReply.safeParse(value).data;
  if (!reply?.ok) return reply !== undefined;
  const isPlainClose = request.kind === "begin-close" && request.reason !== "replacement";
  return (isPlainClose ? closeResult : CONTROLS[request.kind].answer).safeParse(reply.data).success;
}

export function isControlEvent(value: unknown): value is SurfaceControlEvent {
  return controlEvent.safeParse(value).success;
}
