/**
 * The state that the surface manager's functions share. Operations interleave while they wait for the editors' host, so
 * each checks after an await whether the surface is still in the state in which it left it.
 */
import type { AsyncMutex } from "../../shared/index.ts";
import type {
  CloseDecision,
  HostedEditorSnapshot,
  PptxCloseDialogState,
  SurfaceCloseResult,
  SurfaceControlEvent,
  SurfaceCutout,
  SurfaceHandle,
  SurfaceSnapshot,
  SurfaceVisibility,
} from "../../shared/surfaces/index.ts";
import type { HostedEditorDisplay, HostedEditorHost, HostedEditorIdentity } from "./hosted-editor.ts";
import type { ResidentTaskProtection } from "./task-protection.ts";

export type ReadyLifecycle = "ready-hidden" | "active-visible" | "inactive-hidden";

export type SurfaceState =
  | { readonly lifecycle: ReadyLifecycle }
  | { readonly lifecycle: "opening-access" | "awaiting-handshake" | "flushing-close" | "failed-terminal" | "disposed" }
  | { readonly lifecycle: "close-pending"; readonly close: string; readonly pendingClose: PptxCloseDialogState }
  | { readonly lifecycle: "failed-recoverable"; readonly recovery: string };

/** One attempt to close a surface. It owns the surface for as long as the surface refers to this very object. */
export interface CloseAttempt {
  /** The state to which a cancel returns. It changes if another surface is shown meanwhile. */
  origin: ReadyLifecycle;
}

/** A submitted decision. It is carried out once, however often it is requested. */
export interface CloseExecution {
  readonly decision: CloseDecision;
  inFlight?: Promise<SurfaceCloseResult> | undefined;
  result?: SurfaceCloseResult;
  /** The result once the document is closed for good. At most the view remains to be released. */
  hostedResult?: Extract<SurfaceCloseResult, { kind: "closed" }>;
}

export interface Surface {
  readonly id: string;
  readonly host: ShellHost;
  epoch: number;
  state: SurfaceState;
  /** The editor. Absent before it exists and after it has gone. */
  hosted?: HostedEditorIdentity | undefined;
  display: HostedEditorDisplay;
  visibility: SurfaceVisibility;
  /** The revision of the page's last layout; 0 while the page hasn't placed the surface. */
  lastLayoutRevision: number;
  lastEventSequence: number;
  unsubscribe?: (() => void) | undefined;
  /** When the surface was last opened, shown or named by a task. */
  touchedAt: number;
  reclaim?: "running" | "done" | undefined;
  closeAttempt?: CloseAttempt | undefined;
  closeExecution?: CloseExecution | undefined;
}

/** A window whose page shows surfaces. */
export interface ShellHost {
  readonly key: string;
  rendererEpoch: string;
  suspended: boolean;
  /** The page's elements above the slot. If one doesn't tell which area it covers, the editor has to be hidden. */
  readonly overlays: Map<string, SurfaceCutout | undefined>;
  readonly listeners: Set<(event: SurfaceControlEvent) => void>;
  sequence: number;
}

export interface Manager {
  readonly editors: HostedEditorHost;
  readonly maxResidentSurfaces: number;
  /** The name of these documents in messages. */
  readonly noun: string;
  readonly limitError: () => Error;
  /** Changes are only saved when the person says so. */
  readonly savesWhenAsked: boolean;
  /** Whether each editor has a window of its own, which only people close. */
  readonly hasOwnWindows: boolean;
  readonly now: () => number;
  /** The surfaces in the order in which they were opened. */
  readonly surfaces: Map<string, Surface>;
  readonly hosts: Map<string, ShellHost>;
  readonly protection: ResidentTaskProtection;
  /** Runs opens and idle checks one after another. */
  readonly admissions: AsyncMutex;
  admission: "accepting" | "quiescing" | "closed";
  quiesceSuspendedHosts: ShellHost[];
  reaper?: NodeJS.Timeout;
}

export function isOrdinaryReady(state: SurfaceState): state is { lifecycle: ReadyLifecycle } {
  return ["ready-hidden", "active-visible", "inactive-hidden"].includes(state.lifecycle);
}

export function isRendererReady({ state }: Surface): boolean {
  return isOrdinaryReady(state) || state.lifecycle === "flushing-close" || state.lifecycle === "close-pending";
}

export function isResident({ state }: Surface): boolean {
  return state.lifecycle !== "disposed" && state.lifecycle !== "failed-terminal";
}

export function surfacesOf({ surfaces }: Manager, host: ShellHost): Surface[] {
  return [...surfaces.values()].filter((surface) => surface.host === host);
}

export function findCurrent({ surfaces }: Manager, { surfaceId, surfaceEpoch }: SurfaceHandle): Surface | undefined {
  const surface = surfaces.get(surfaceId);
  return surface?.epoch === surfaceEpoch ? surface : undefined;
}

export function requireCurrent(manager: Manager, handle: SurfaceHandle): Surface {
  const surface = findCurrent(manager, handle);
  if (!surface) throw new Error("Stale surface handle");
  return surface;
}

export function requireHost({ hosts }: Manager, key: string): ShellHost {
  const host = hosts.get(key);
  if (!host) throw new Error("Unknown host window");
  return host;
}

export function requireHosted({ hosted }: Surface): HostedEditorIdentity {
  if (!hosted) throw new Error("Surface has no hosted editor");
  return hosted;
}

export function handleOf({ id, epoch }: Surface): SurfaceHandle {
  return { surfaceId: id, surfaceEpoch: epoch };
}

export function snapshotOf(surface: Surface): SurfaceSnapshot {
  const { state, display, visibility, reclaim } = surface;
  return {
    ...handleOf(surface),
    title: display.title,
    ...(display.path !== undefined && { path: display.path }),
    dirty: display.dirty,
    lifecycle: state.lifecycle,
    visibility,
    pendingClose: state.lifecycle === "close-pending" ? state.pendingClose : null,
    ...(state.lifecycle === "disposed" && reclaim === "done" && { reclaimed: true }),
  };
}

export function editorSnapshotOf(surface: Surface): HostedEditorSnapshot {
  const { display, lastEventSequence: eventCursor } = surface;
  return { identity: requireHosted(surface), display, rendererState: "ready", eventCursor };
}

/** Ends a surface. A tombstone remains, by which the page learns how it ended. */
export function terminate(surface: Surface, lifecycle: "disposed" | "failed-terminal"): void {
  surface.unsubscribe?.();
  surface.unsubscribe = undefined;
  surface.state = { lifecycle };
  surface.hosted = undefined;
  surface.closeAttempt = undefined;
  surface.visibility = "hidden";
  surface.lastLayoutRevision = 0;
}
