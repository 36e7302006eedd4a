/** Records that are used both in results and in events. */
import { z } from "zod";

export const rectangleSchema = z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() });

export const windowStateSchema = z.object({
  isMaximized: z.boolean(),
  isMinimized: z.boolean(),
  /** Null if there is no main window. */
  bounds: rectangleSchema.nullable(),
});
export type WindowState = z.infer<typeof windowStateSchema>;

export const startupStateSchema = z.object({
  schemaVersion: z.literal(1),
  launchId: z.string(),
  /** Increases with every change, so that a page can ignore outdated records. */
  sequence: z.int(),
  phase: z.enum(["BOOTSTRAPPING", "RECOVERING_HOST", "RESOLVING_SERVICES", "PROBING_SERVICES", "READY", "FAILED"]),
  terminal: z.boolean(),
  updatedAt: z.string(),
  elapsedMs: z.int(),
  message: z.string(),
  errorCode: z.string().exactOptional(),
  rootCauseCode: z.string().exactOptional(),
  logPath: z.string().exactOptional(),
});
export type StartupStateSnapshot = z.infer<typeof startupStateSchema>;

export const WEB_RESUME_OUTCOMES = ["authenticated", "reauth-required", "deferred", "failed"] as const;
export type WebResumeOutcome = (typeof WEB_RESUME_OUTCOMES)[number];

const handshakeSchema = z.object({
  generation: z.number(),
  clientVersion: z.string().nullable(),
  mainContentReady: z.boolean(),
  socketState: z.string().nullable(),
  complete: z.boolean(),
});
export type HandshakeSnapshot = z.infer<typeof handshakeSchema>;

export const recoverySnapshotSchema = z.object({
  launchId: z.string(),
  desktopRecoveryId: z.string().nullable(),
  /** A handshake is only accepted if it has this generation. */
  rendererGeneration: z.int(),
  webResumeDelivery: z.enum(["not-sent", "sent", "deferred", "acknowledged"]),
  phase: z.enum(["RUNNING", "SUSPENDED", "RESUMING", "RENDERER_RECOVERING", "ACTION_REQUIRED"]),
  trigger: z.string(),
  attempt: z.int(),
  terminal: z.boolean(),
  handshake: handshakeSchema.nullable(),
  reasonCode: z.string().exactOptional(),
  updatedAt: z.string(),
});
export type RecoverySnapshot = z.infer<typeof recoverySnapshotSchema>;
export type RecoveryPhase = RecoverySnapshot["phase"];

export const systemInfoSchema = z.object({
  type: z.string(),
  platform: z.string(),
  release: z.string(),
  arch: z.string(),
  hostname: z.string(),
  username: z.string(),
  cpuUsage: z.number(),
  totalMemory: z.number(),
  freeMemory: z.number(),
  memoryUsage: z.number(),
  totalDisk: z.number().nullable(),
  freeDisk: z.number().nullable(),
  diskUsage: z.number().nullable(),
});
export type SystemInfo = z.infer<typeof systemInfoSchema>;

export const petStateSchema = z.object({ supported: z.boolean(), enabled: z.boolean(), introCompleted: z.boolean() });

/** An optional field that is dropped if its value is invalid. */
export const ifValid = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined);

export const pageDiagnosticSchema = z.object({
  kind: ifValid(z.string()),
  message: ifValid(z.string()),
  url: ifValid(z.string()),
  source: ifValid(z.string()),
  line: ifValid(z.number()),
  column: ifValid(z.number()),
  statusCode: ifValid(z.number()),
  tag: ifValid(z.string()),
  label: ifValid(z.string()),
  readyState: ifValid(z.string()),
  stack: ifValid(z.string()),
});
export type PageDiagnostic = z.infer<typeof pageDiagnosticSchema>;

/** The actions of the recovery page. Each is available once in a run. */
export type RecoveryAction = "retryRenderer" | "requestBackendRecovery" | "exportDiagnostics";

export const documentCoverSchema = z.union([
  /** A slide for rendering. It is validated by whoever draws it. */
  z.object({ slide: z.unknown() }),
  z.object({ cells: z.array(z.array(z.string())) }),
]);
export type DocumentCover = z.infer<typeof documentCoverSchema>;
