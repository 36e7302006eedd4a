/** Admits new surfaces within the limit of resident editors, and none during a quit. */
import { randomUUID } from "node:crypto";
import type { SurfaceSnapshot } from "../../shared/surfaces/index.ts";
import { retryClosedSurfaces } from "./closing.ts";
import { giveUp, subscribe } from "./following.ts";
import type { CanMove, HostedEditorOpenRequest } from "./hosted-editor.ts";
import { emitHost, restoreHost, suspendHost } from "./hosts.ts";
import { reclaimOneUnderPressure } from "./reclaim.ts";
import {
  isOrdinaryReady,
  isResident,
  type Manager,
  requireHost,
  type Surface,
  snapshotOf,
  terminate,
} from "./state.ts";

export function openAuthorized(
  manager: Manager,
  key: string,
  request: HostedEditorOpenRequest,
): Promise<SurfaceSnapshot> {
  return manager.admissions.run(async () => {
    assertAccepting(manager);
    const host = requireHost(manager, key);
    if (host.suspended) throw new Error("Host renderer is suspended");
    await makeRoom(manager);
    const surface: Surface = {
      id: randomUUID(),
      host,
      epoch: 1,
      state: { lifecycle: "opening-access" },
      display: { title: "Opening…", dirty: false, documentState: "ready" },
      visibility: "hidden",
      lastLayoutRevision: 0,
      lastEventSequence: 0,
      touchedAt: manager.now(),
    };
    manager.surfaces.set(surface.id, surface);
    try {
      const canMove: CanMove = ({ handle }) => isFree(manager, surfaceWith(manager, handle));
      const { identity } = await manager.editors.createHostedEditor(request, key, canMove);
      const moved = surfaceWith(manager, identity.handle);
      if (moved) {
        manager.surfaces.delete(surface.id);
        manager.protection.prune(moved.id);
        return snapshotOf(moved);
      }
      surface.hosted = identity;
      subscribe(manager, surface, surface.hosted);
      if (!isResident(surface)) throw new Error(`${manager.noun} 编辑器初始化失败`);
      return snapshotOf(surface);
    } catch (error) {
      await giveUp(manager, surface);
      throw error;
    } finally {
      emitHost(host);
    }
  });
}

function surfaceWith({ surfaces }: Manager, handle: string): Surface | undefined {
  return [...surfaces.values()].find(({ hosted }) => hosted?.handle === handle);
}

/** Whether nobody sees the surface or works in it. */
function isFree({ protection, hasOwnWindows }: Manager, surface: Surface | undefined): boolean {
  if (!surface || hasOwnWindows || surface.visibility === "visible") return false;
  return isOrdinaryReady(surface.state) && !protection.isProtected(surface.id);
}

async function makeRoom(manager: Manager): Promise<void> {
  const isFull = () => [...manager.surfaces.values()].filter(isResident).length >= manager.maxResidentSurfaces;
  if (isFull()) await retryClosedSurfaces(manager);
  if (isFull()) await reclaimOneUnderPressure(manager);
  assertAccepting(manager);
  if (isFull()) throw manager.limitError();
}

function assertAccepting({ admission, noun }: Manager): void {
  if (admission !== "accepting") throw new Error(`${noun} Surface admission is closed`);
}

export function beginQuiesce(manager: Manager): void {
  if (manager.admission === "closed") throw new Error(`${manager.noun} Surface Manager is closed`);
  if (manager.admission === "quiescing") return;
  manager.admission = "quiescing";
  manager.quiesceSuspendedHosts = [...manager.hosts.values()].filter(({ suspended }) => !suspended);
  for (const { key } of manager.quiesceSuspendedHosts) suspendHost(manager, key);
}

export function cancelQuiesce(manager: Manager): void {
  assertQuiescing(manager);
  manager.admission = "accepting";
  for (const { key } of manager.quiesceSuspendedHosts.splice(0)) restoreHost(manager, key, { samePage: true });
}

/** Ends a quit: the editors have closed with their host's shutdown. */
export function commitQuiesce(manager: Manager): void {
  assertQuiescing(manager);
  manager.admission = "closed";
  clearInterval(manager.reaper);
  for (const surface of manager.surfaces.values()) terminate(surface, "disposed");
}

function assertQuiescing({ admission, noun }: Manager): void {
  if (admission !== "quiescing") throw new Error(`${noun} Surface Manager is not quiescing`);
}
