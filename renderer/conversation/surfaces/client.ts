/** The page's connection to the editors that the main process lays over it, and their latest known state. */
import { create } from "zustand";
import { AsyncMutex, CodedError, withDeadline } from "../../../shared/index.ts";
import type {
  SurfaceControl,
  SurfaceControlData,
  SurfaceControlKind,
  SurfaceControlRequest,
  SurfaceHandle,
  SurfaceHostSnapshot,
  SurfaceLifecycle,
  SurfaceSnapshot,
} from "../../../shared/surfaces/index.ts";
import { openThreadId } from "../base/index.ts";
import { isPanelInUse, type Opening } from "../panel/index.ts";

/** The main process has received the request, and refused it. */
export class SurfaceRefusal extends CodedError {}

const OPENING: readonly SurfaceLifecycle[] = ["opening-access", "awaiting-handshake"];
const SHOWING_MS = 1000;

const clients: SurfaceClient[] = [];

/**
 * How to open a file that the person hasn't asked for. While they work in the panel it opens behind the present tab, so
 * that their typing doesn't go into another file.
 */
export async function unaskedOpening(threadId: string): Promise<Opening> {
  if (threadId !== openThreadId()) return {};
  if (isPanelInUse()) return { isBehind: true };
  const inUse = clients.map((client) => client.line() && client.control({ kind: "is-in-use" }).catch(() => false));
  return { isBehind: (await Promise.all(inUse)).includes(true) };
}

/** Whether a document is being closed. The person may have to decide about it, and an agent's answer waits for that. */
export function isClosingDocument(): boolean {
  const surfaces = clients.flatMap((client) => client.useHost.getState()?.surfaces ?? []);
  return surfaces.some(({ lifecycle }) => lifecycle === "flushing-close" || lifecycle === "close-pending");
}

/** Talks to the editors of one kind of document. There is one client for each kind. */
export class SurfaceClient {
  /** The line to the main process. Absent in a browser, and where the documents open in windows of their own. */
  readonly line: () => SurfaceControl | undefined;
  readonly useHost = create<SurfaceHostSnapshot | undefined>(() => undefined);
  /** True when the last request for a snapshot got no answer at all, not even a refusal. */
  readonly useIsLost = create<boolean>(() => false);
  readonly #noun: string;
  readonly #reading = new AsyncMutex();
  #nextReading: Promise<void> | undefined;

  constructor(noun: string, line: () => SurfaceControl | undefined) {
    this.#noun = noun;
    this.line = line;
    clients.push(this);
  }

  readonly control = async <Kind extends SurfaceControlKind>(
    request: { readonly kind: Kind } & SurfaceControlRequest<Kind>,
  ): Promise<SurfaceControlData[Kind]> => {
    const reply = await this.line()?.invoke<Kind>(request);
    if (reply?.ok) return reply.data;
    throw reply
      ? new SurfaceRefusal(reply.code, reply.message)
      : new SurfaceRefusal("SURFACE_UNAVAILABLE", `Native ${this.#noun} bridge is unavailable`);
  };

  /**
   * Reads a new snapshot, which is no older than this call. Calls in quick succession share it, so that many events
   * cost two requests at most.
   */
  readonly refresh = (): Promise<void> => {
    this.#nextReading ??= this.#reading.run(async () => {
      await Promise.resolve();
      this.#nextReading = undefined;
      try {
        this.useHost.setState(await this.control({ kind: "snapshot" }), true);
        this.useIsLost.setState(false);
      } catch (error) {
        this.useIsLost.setState(!(error instanceof SurfaceRefusal));
        throw error;
      }
    });
    return this.#nextReading;
  };

  /** Waits until the editor's page has been loaded. Before that, the editor can't be closed either. */
  readonly hasPage = (surfaceId = ""): Promise<void> => this.#leaves(surfaceId, OPENING);

  /** Waits until the document is visible, or can't be expected to become so. */
  readonly opened = async (surfaceId: string): Promise<void> => {
    await this.hasPage(surfaceId);
    // An editor that was opened behind another one stays hidden.
    await withDeadline(this.#leaves(surfaceId, ["ready-hidden"]), SHOWING_MS, () => undefined);
  };

  #leaves(surfaceId: string, lifecycles: readonly SurfaceLifecycle[]): Promise<void> {
    const isThere = () => lifecycles.includes(this.find(surfaceId)?.lifecycle ?? "disposed");
    if (!isThere()) return Promise.resolve();
    return new Promise((resolve) => {
      const stop = this.useHost.subscribe(() => {
        if (isThere()) return;
        stop();
        resolve();
      });
    });
  }

  readonly find = (surfaceId: string | undefined, host = this.useHost.getState()): SurfaceSnapshot | undefined =>
    host?.surfaces.find((surface) => surface.surfaceId === surfaceId);

  /**
   * The handle of an open surface. The page remembers only ids and takes the epoch from the snapshot, so it also finds
   * a surface that was rebuilt.
   */
  readonly residentHandle = (surfaceId: string | undefined): SurfaceHandle | undefined => {
    const surface = this.find(surfaceId);
    return surface && isResident(surface) ? handleOf(surface) : undefined;
  };
}

export function isResident({ lifecycle }: SurfaceSnapshot): boolean {
  return lifecycle !== "disposed" && lifecycle !== "failed-terminal";
}

export function handleOf({ surfaceId, surfaceEpoch }: SurfaceHandle): SurfaceHandle {
  return { surfaceId, surfaceEpoch };
}
