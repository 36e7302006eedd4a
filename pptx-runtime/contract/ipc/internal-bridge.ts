/** The private methods between a view's bridge script and the host. The page can't call them. */
import { z } from "zod";
import { MIB } from "../../../shared/index.ts";
import { digest, index, ordinal, shownDeck, token } from "./binding.ts";

export const PHASE3_RUNTIME_CAPABILITIES = Object.freeze({
  aiPanelReady: true,
  desktopBridgeReady: true,
  projectBridgeReady: true,
});

export const SLIDES_BOOTSTRAP_FAILURE_CODES = [
  "SLIDES_PRELOAD_UNAVAILABLE",
  "SLIDES_RUNTIME_BOOTSTRAP_TIMEOUT",
  "IPC_PATH_GRANT_REJECTED",
  "IPC_SENDER_REJECTED",
  "IPC_PERMISSION_DENIED",
  "SLIDES_BOOTSTRAP_FAILED",
] as const;

export const INGRESS_KINDS = [
  "export-images",
  "export-pdf",
  "print",
  "image",
  "media",
  "model3d",
  "display-capture",
] as const;

const ALL_ROLES = ["editor", "presenter", "audience", "print-export"] as const;
type InternalRole = (typeof ALL_ROLES)[number];
type Roles = readonly InternalRole[];
const AUDIENCE: Roles = ["audience"];
const BOTH: Roles = ["editor", "audience"];

const record = z.strictObject;
const text = (max: number) => z.string().min(1).max(max);
const nothing = z.undefined();
const byteBudget = index.max(512 * MIB);
const operation = text(64);
const reason = text(256);
const resourceKind = z.enum(["render-slides", ...INGRESS_KINDS]);
const mutationReceipt = record({ revision: index, stateId: token, receipt: token });
const fullSync = record({ revision: index, stateId: token, byteLength: byteBudget, sha256: digest });
const capabilities = z.record(z.string(), z.boolean()).refine((flags) => Object.keys(flags).length <= 128);

const hasFewKeys = (map: object) => Object.keys(map).length <= 10_000;
const boundedJsonValue: z.ZodType = z.lazy(() =>
  z.union([
    text(1_000_000),
    z.number(),
    z.boolean(),
    z.null(),
    z.array(boundedJsonValue).max(10_000),
    z.record(token, boundedJsonValue).refine(hasFewKeys),
  ]),
);
const command = z
  .object({ op: text(64) })
  .catchall(boundedJsonValue)
  .refine((op) => hasFewKeys(op) && JSON.stringify(op).length <= 16 * MIB);

const point = { x: z.number(), y: z.number() };
const inkSnapshot = record({
  eventId: token,
  sequence: ordinal,
  strokes: z.array(record({ color: text(128), points: z.array(record(point)).min(1).max(4096) })).max(256),
  laser: record({ type: z.literal("laser"), ...point }).optional(),
}).refine(({ strokes }) => strokes.reduce((sum, { points }) => sum + points.length, 0) <= 262_144);

function entry<Direction extends string, Fields extends z.ZodType, Answer extends z.ZodType>(
  direction: Direction,
  request: Fields,
  response: Answer,
  roles: Roles = ["editor"],
) {
  return { direction, request, response, roles };
}

const invoke = <Fields extends z.ZodRawShape, Answer extends z.ZodType>(
  fields: Fields,
  answer: Answer,
  roles?: Roles,
) => entry("invoke", record(fields), answer, roles);
const send = <Fields extends z.ZodRawShape>(fields: Fields, roles?: Roles) =>
  entry("send", record(fields), nothing, roles);
const port = <Fields extends z.ZodRawShape>(fields: Fields, announced: z.ZodType, roles?: Roles) =>
  entry("message-port", record(fields), announced, roles);
const event = <Event extends z.ZodType>(schema: Event, roles?: Roles) => ({
  ...entry("event", schema, nothing, roles),
  event: schema,
});

/**
 * The events are separate from the rest, since a bridge script only checks these, and has to create the schemas at each
 * start.
 */
const INTERNAL_EVENTS = {
  stopPresentation: event(record({ id: token })),
  bootstrap: event(
    record({
      contractHash: digest,
      internalContractHash: digest,
      viewEpoch: token,
      role: z.enum(ALL_ROLES),
      revision: index,
      stateId: token,
      capabilities,
    }),
    ALL_ROLES,
  ),
  replaceInkSnapshot: event(inkSnapshot, AUDIENCE),
  beginRendererFlush: event(
    record({
      handle: token,
      reason: z.enum(["save", "save-as", "export", "print", "presenter", "close", "quiesce"]),
      expectedRevision: index,
    }),
  ),
  cancelRendererFlush: event(record({ handle: token })),
};

export const SLIDES_INTERNAL_BRIDGE_SCHEMA_V1 = {
  ...INTERNAL_EVENTS,

  startPresentation: invoke({ id: token, mode: z.enum(["show", "presenter"]) }, record({ audience: z.boolean() })),
  endPresentation: invoke({ id: token }, nothing),
  openShowLink: invoke({ url: text(16_384) }, z.boolean()),

  openExported: invoke({ path: text(8192), how: z.enum(["file", "folder"]) }, z.boolean()),
  /** Saves a copy of the deck's file as it was before autosave overwrote it. "none" if it hasn't. */
  saveEarlierVersion: invoke({}, z.enum(["saved", "cancelled", "none"])),
  openInstead: send({ what: z.enum(["picked", "blank"]) }),

  capabilities: invoke({}, capabilities, ALL_ROLES),
  requestFullSync: send({ reason }, BOTH),
  fullSyncStream: port({ kind: z.literal("full-state") }, fullSync, BOTH),

  commitGesture: invoke(
    { gestureId: token, expectedRevision: index, shown: shownDeck.optional(), commands: z.tuple([command]) },
    mutationReceipt,
  ),
  discardGesture: invoke({ gestureId: token }, nothing),
  viewReady: send({ revision: index }),

  recordTrustedInput: send({}),
  requestDisplayCaptureGrant: invoke(
    {
      kinds: z
        .array(z.enum(["screen", "window"]))
        .min(1)
        .max(2),
    },
    record({ grant: token }).nullable(),
  ),
  captureDisplay: invoke({ grant: token }, record({ base64: text(32 * MIB), ext: z.literal("png") }).nullable()),
  recordDisplay: invoke({ grant: token }, record({ playsElsewhere: z.boolean() }).nullable()),
  stopDisplayRecording: send({}),

  openIngressPort: port(
    // The main process decides how much it accepts, and gives a reason for a refusal.
    { kind: resourceKind, resourceCount: ordinal.max(10_000), declaredBytes: index },
    record({ token }),
  ),
  commitIngress: invoke({ token, hashes: z.array(token).max(10_000) }, record({ token })),
  abortIngress: send({ token }),
  openEgressPort: port({ kind: resourceKind }, fullSync),
  ackEgressChunk: send({ token, sequence: index }, BOTH),

  // The alias is the path of a file, and can be longer than a token.
  registerPublicPathAlias: invoke({ alias: text(8192), operation }, record({ grant: token, expiresAt: index })),
  consumePathAlias: invoke({ grant: token, operation }, record({ consumed: z.boolean() })),
  revokeResourceGrant: send({ grant: token }),

  getUiPreferences: invoke({}, record({ autosave: z.boolean(), preferenceVersion: index })),
  setUiPreference: invoke(
    { key: z.literal("autosave"), value: z.boolean(), preferenceVersion: index },
    record({ accepted: z.boolean(), preferenceVersion: index }),
  ),

  ackPresenterInk: send({ eventId: token, sequence: ordinal }, AUDIENCE),
  requestInkResync: send({ afterSequence: index }, AUDIENCE),

  applyRendererFlush: invoke(
    { handle: token, expectedRevision: index, outcome: z.enum(["flushed", "no-transient-edit"]) },
    mutationReceipt,
  ),
  rendererBootstrapFailed: send({ code: z.enum(SLIDES_BOOTSTRAP_FAILURE_CODES) }),
  rendererFlushFailed: send({
    handle: token,
    reason: z.enum(["bootstrap-unavailable", "transient-edit-failed", "mutation-failed", "flush-failed"]),
  }),
  rendererFlushAck: send({ handle: token, receipt: token }),
  requestResync: send({ reason }),
  detachAck: send({ viewEpoch: token, handle: token }, [...BOTH, "print-export"]),
};

type Table = typeof SLIDES_INTERNAL_BRIDGE_SCHEMA_V1;
type InternalDirection = Table[keyof Table]["direction"];
export type InternalMethod<Direction extends InternalDirection = InternalDirection> = {
  [Method in keyof Table]: Table[Method]["direction"] extends Direction ? Method : never;
}[keyof Table];
/** A method's request, or the event itself. */
export type InternalRequest<Method extends keyof Table> = z.infer<Table[Method]["request"]>;
export type InternalResponse<Method extends keyof Table> = z.infer<Table[Method]["response"]>;

/** A call of one of a direction's methods with its request, distinguished by `method`. */
export type InternalCall<Direction extends InternalDirection> = {
  [Method in InternalMethod<Direction>]: { readonly method: Method; readonly request: InternalRequest<Method> };
}[InternalMethod<Direction>];

export type RendererFlushReason = InternalRequest<"beginRendererFlush">["reason"];

export const SLIDES_INTERNAL_BRIDGE_METHODS = Object.freeze(Object.keys(SLIDES_INTERNAL_BRIDGE_SCHEMA_V1));

const ENTRIES = new Map(Object.entries(SLIDES_INTERNAL_BRIDGE_SCHEMA_V1));
const EVENTS = new Map(Object.entries(INTERNAL_EVENTS));

type UncheckedCall = { readonly method: string; readonly request: unknown };
type Refusal = "unauthorized" | "invalid";

/** Checks a call: its direction, the role if the caller knows it, and its request. */
export function checkInternalCall<Direction extends InternalDirection>(
  direction: Direction,
  role: InternalRole | undefined,
  call: UncheckedCall,
): InternalCall<Direction> | Refusal;
export function checkInternalCall(
  direction: InternalDirection,
  role: InternalRole | undefined,
  { method, request }: UncheckedCall,
): UncheckedCall | Refusal {
  const found = ENTRIES.get(method);
  if (found?.direction !== direction || (role && !found.roles.includes(role))) return "unauthorized";
  const parsed = found.request.safeParse(request);
  return parsed.success ? { method, request: parsed.data } : "invalid";
}

/** Parses an event. Undefined if it isn't in the table. */
export function parseInternalEvent(event: UncheckedCall): InternalCall<"event"> | undefined;
export function parseInternalEvent({ method, request }: UncheckedCall): UncheckedCall | undefined {
  const parsed = EVENTS.get(method)?.request.safeParse(request);
  return parsed?.success ? { method, request: parsed.data } : undefined;
}
