/** Finds and protects surfaces for tasks and other callers in the main process. */
import type { SurfaceHandle } from "../../shared/surfaces/index.ts";
import type { HostedEditorIdentity } from "./hosted-editor.ts";
import {
  findCurrent,
  handleOf,
  isOrdinaryReady,
  type Manager,
  requireCurrent,
  requireHost,
  type Surface,
  surfacesOf,
} from "./state.ts";
import type { TaskUsage } from "./task-protection.ts";

/** The editor of a surface, even while its page is loading. */
export function getHostedIdentity(manager: Manager, handle: SurfaceHandle, host: string): HostedEditorIdentity {
  const surface = requireCurrent(manager, handle);
  if (surface.host.key === host && surface.hosted && isUsable(surface)) return surface.hosted;
  throw unavailable(manager);
}

/** The editors of a window that are ready or about to be. */
export function usableEditors(manager: Manager, host: string) {
  return surfacesOf(manager, requireHost(manager, host)).flatMap((surface) =>
    surface.hosted && isUsable(surface) ? { surface: handleOf(surface), identity: surface.hosted } : [],
  );
}

/** Tells whether the person is working in one of a window's editors. */
export function isInUse(manager: Manager, host: string): boolean {
  const shown = surfacesOf(manager, requireHost(manager, host)).filter(({ visibility }) => visibility === "visible");
  return shown.some(({ hosted }) => hosted && manager.editors.getHostedActivity(hosted).isInUse);
}

/** The surface of an editor, in any state. */
export function findSurfaceOf(manager: Manager, host: string, editor: HostedEditorIdentity): SurfaceHandle | undefined {
  const { handle, generation } = editor;
  const surfaces = surfacesOf(manager, requireHost(manager, host));
  const found = surfaces.find(({ hosted }) => hosted?.handle === handle && hosted.generation === generation);
  return found && handleOf(found);
}

export function resolveHostedEditor(manager: Manager, handle: SurfaceHandle): HostedEditorIdentity | undefined {
  const surface = findCurrent(manager, handle);
  return surface && isOrdinaryReady(surface.state) ? surface.hosted : undefined;
}

/** The present handle of a surface, for a caller with one of an older epoch. */
export function resolveCurrentHandle({ surfaces }: Manager, surfaceId: string): SurfaceHandle | undefined {
  const surface = surfaces.get(surfaceId);
  return surface && isOrdinaryReady(surface.state) ? handleOf(surface) : undefined;
}

export function registerThread(manager: Manager, handle: SurfaceHandle, host: string, threadId: string): void {
  if (requireCurrent(manager, handle).host.key !== host) throw unavailable(manager);
  manager.protection.registerThread(handle.surfaceId, threadId);
}

/**
 * Protects a surface while a message about it is being sent. The reservation can always be released, whatever has
 * become of the surface.
 */
export function reserveSending(
  manager: Manager,
  handle: SurfaceHandle,
  host: string,
  ownerKey: string,
  active: boolean,
): void {
  if (active) getHostedIdentity(manager, handle, host);
  touchProtected(manager);
  manager.protection.reserveSending(handle.surfaceId, host, ownerKey, active);
}

export function updateTaskUsage(manager: Manager, usage: TaskUsage): void {
  const wanted = usage.owners.find(({ ownerKey }) => ownerKey === usage.acquire)?.surface;
  const isThere = manager.admission === "accepting" && wanted && resolveCurrentHandle(manager, wanted.surfaceId);
  if (wanted && !isThere) throw unavailable(manager);
  touchProtected(manager);
  manager.protection.updateTaskUsage(usage);
}

/** Marks protected surfaces as used, since their idle time only begins when the last task ends. */
function touchProtected({ surfaces, protection, now }: Manager): void {
  for (const surface of surfaces.values()) if (protection.isProtected(surface.id)) surface.touchedAt = now();
}

function isUsable({ state }: Surface): boolean {
  return isOrdinaryReady(state) || state.lifecycle === "awaiting-handshake";
}

function unavailable({ noun }: Manager): Error {
  return new Error(`The requested ${noun} surface is not available in this Shell`);
}
