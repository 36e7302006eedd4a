/** Records of the editors beside the conversation page. They grant no access to files. */
import { z } from "zod";
import { closeDialogState, closeFailed, processing } from "./close-dialog.ts";
import { MAX_REASON_LENGTH, ofKind, positiveInteger, text } from "./fields.ts";

export const MAX_SURFACES_IN_SNAPSHOT = 32;

/** The epoch increases with each new view or document. Requests with an older one fail. */
export const surfaceHandle = z.strictObject({ surfaceId: text(128), surfaceEpoch: positiveInteger });

/** Bounds in CSS pixels of the conversation page. */
export const surfaceBounds = z.strictObject({
  x: z.number(),
  y: z.number(),
  width: z.number().min(0),
  height: z.number().min(0),
});

/** The area of an editor that an overlay covers. The rest of the editor remains visible. */
export const surfaceCutout = surfaceBounds.extend({
  radius: z.number().min(0),
  shadow: z.string().max(512),
  /** The colour that dims the editor under a modal overlay. Meanwhile the editor takes no input. */
  veil: text(64).optional(),
});

/**
 * The path of the document's file, if it has one. It changes when the person opens another file in the editor or saves
 * under another name.
 */
const documentPath = z.string().optional();

export const surfaceSnapshot = surfaceHandle
  .extend({
    title: z.string().max(512),
    path: documentPath,
    dirty: z.boolean(),
    lifecycle: z.enum([
      "opening-access",
      "awaiting-handshake",
      "ready-hidden",
      "active-visible",
      "inactive-hidden",
      "flushing-close",
      "close-pending",
      "rebuilding",
      "failed-recoverable",
      "failed-terminal",
      "disposed",
    ]),
    /** "occluded" if the editor would be visible, but an overlay of the page hides it. */
    visibility: z.enum(["visible", "hidden", "occluded"]),
    pendingClose: closeDialogState.nullable(),
    /** The editor was saved and closed automatically, because it was idle or memory was needed. */
    reclaimed: z.boolean().optional(),
  })
  .refine(({ lifecycle, pendingClose }) => (lifecycle === "close-pending") === (pendingClose !== null))
  .refine(({ lifecycle, reclaimed }) => reclaimed === undefined || lifecycle === "disposed");

export const hostSnapshot = z.strictObject({
  host: text(128),
  /** Changes with each load of the page. Slots then have to be attached again. */
  rendererEpoch: text(128),
  suspended: z.boolean(),
  surfaces: z.array(surfaceSnapshot).max(MAX_SURFACES_IN_SNAPSHOT),
});

export const layoutAck = z.union([
  z.strictObject({ kind: z.enum(["applied", "ignored-stale"]), revision: positiveInteger }),
  ofKind("rejected", { reason: z.enum(["stale-surface", "stale-renderer", "invalid-layout", "not-hosted"]) }),
]);

export const overlayAck = z.strictObject({
  host: text(128),
  occluded: z.boolean(),
  activeOverlayCount: z.int().min(0),
});

const editorSnapshot = z.strictObject({
  identity: z.strictObject({ handle: text(256), generation: positiveInteger }),
  display: z.strictObject({
    title: z.string().max(512),
    path: documentPath,
    dirty: z.boolean(),
    documentState: z.enum(["ready", "saving", "conflict", "quarantined"]),
  }),
  eventCursor: z.int().min(0),
  rendererState: z.enum(["loading", "ready", "crash-contained", "failed-terminal"]),
  /** Only present while the editor recovers from a crash. */
  recovery: text(256).optional(),
});

export const closeResult = z.discriminatedUnion("kind", [
  ofKind("closed", { documentRetained: z.boolean() }),
  ofKind("decision-required", { handle: text(256), dirty: z.literal(true) }),
  ofKind("blocked", { handle: text(256), reason: text(MAX_REASON_LENGTH), cancellable: z.boolean() }),
  ofKind("cancelled", { snapshot: editorSnapshot }),
  ofKind("failed-recoverable", { recovery: text(256), reason: text(MAX_REASON_LENGTH) }),
  closeFailed,
  processing,
]);

export const recoveryAction = z.enum(["rebuild-view", "save-recovery-copy", "close-with-recovery"]);

/** The reason of a "failed" recovery if the person has cancelled the choice of a file. */
export const RECOVERY_COPY_CANCELLED = "Recovery copy was cancelled";

export const recoveryResult = z.discriminatedUnion("kind", [
  ofKind("rebuilt", { snapshot: editorSnapshot }),
  ofKind("recovery-copy-saved", {}),
  ofKind("closed-with-recovery", {}),
  ofKind("failed", { reason: text(MAX_REASON_LENGTH) }),
]);

export const translationSelection = z.strictObject({
  documentId: text(256),
  currentSlideId: text(256),
  selectedSlideIds: z.array(text(256)).max(10_000),
});

/** A picture of the whole page, and the bounds of the selected elements in its pixels. */
export const selectionPicture = z.strictObject({
  pngBase64: z.base64(),
  region: z.strictObject({ x: z.number(), y: z.number(), w: z.number(), h: z.number() }),
});

/** A document was saved in a conversation's output folder. The backend verifies the receipt. */
const documentSaved = ofKind("document-saved", {
  documentId: text(512),
  path: text(8192),
  revision: z.int().min(0),
  threadId: text(512),
  receipt: text(32_768),
});

const numbered = { protocolVersion: z.literal(1), sequence: positiveInteger };

/** Except for saves, an event only means that the snapshot has changed and should be requested again. */
export const controlEvent = z.union([
  z.strictObject({ kind: z.enum(["snapshot-changed", "resync-required", "host-suspended"]), ...numbered }),
  documentSaved.extend({ ...numbered, surface: surfaceHandle }),
  /** The person has opened a file that this surface already shows. */
  ofKind("opened-again", { ...numbered, surface: surfaceHandle }),
  /** The person has pressed the shortcut for closing a tab. */
  ofKind("close-pressed", { ...numbered, surface: surfaceHandle }),
]);

export type SurfaceHandle = z.infer<typeof surfaceHandle>;
export type SurfaceBounds = z.infer<typeof surfaceBounds>;
export type SurfaceCutout = z.infer<typeof surfaceCutout>;
export type SurfaceSnapshot = z.infer<typeof surfaceSnapshot>;
export type SurfaceLifecycle = SurfaceSnapshot["lifecycle"];
export type SurfaceVisibility = SurfaceSnapshot["visibility"];
export type SurfaceHostSnapshot = z.infer<typeof hostSnapshot>;
export type LayoutAck = z.infer<typeof layoutAck>;
export type OverlayAck = z.infer<typeof overlayAck>;
export type HostedEditorSnapshot = z.infer<typeof editorSnapshot>;
export type SurfaceCloseResult = z.infer<typeof closeResult>;
export type RecoveryAction = z.infer<typeof recoveryAction>;
export type SurfaceRecoveryResult = z.infer<typeof recoveryResult>;
export type SelectionPicture = z.infer<typeof selectionPicture>;
export type TranslationSelection = z.infer<typeof translationSelection>;
export type DocumentSaved = z.infer<typeof documentSaved>;
export type SurfaceControlEvent = z.infer<typeof controlEvent>;
