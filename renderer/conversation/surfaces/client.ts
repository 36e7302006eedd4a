/** The page's line to the editors that the main process lays over it, and what it last heard of them. */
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

/** The main process has heard the request, and refused it. */
export class SurfaceRefusal extends CodedError {}

const OPENING: readonly SurfaceLifecycle[] = ["opening-access", "awaiting-handshake"];
const SHOWING_MS = 1000;

const clients: SurfaceClient[] = [];

/**
 * How a file comes up that the person hasn't asked for. Who works in the panel would go on typing into nothing, or into
 * another file.
 */
export async function unaskedOpening(threadId: string): Promise<Opening> {
  if (threadId !== openThreadId()) return {};
  if (isPanelInUse()) return { isBehind: true };
  const inUse = clients.map((client) => client.line() && client.control({ kind: "is-in-use" }).catch(() => false));
  return { isBehind: (await Promise.all(inUse)).includes(true) };
}

/** The person may be deciding what becomes of a document, which an agent's answer then waits for. */
export function isClosingDocument(): boolean {
  const surfaces = clients.flatMap((client) => client.useHost.getState()?.surfaces ?? []);
  return surfaces.some(({ lifecycle }) => lifecycle === "flushing-close" || lifecycle === "close-pending");
}

/** One for each kind of document. */
export class SurfaceClient {
  /** Absent in a browser, and where the documents open in windows of their own. */
  readonly line: () => SurfaceControl | undefined;
  readonly useHost = create<SurfaceHostSnapshot | undefined>(() => undefined);
  /** The last reading got no answer at all, not even a refusal. */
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

  /** Afterwards the snapshot is no older than this call. A burst of events costs two readings. */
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

  /** Before that, it can't be closed either. */
  readonly hasPage = (surfaceId = ""): Promise<void> => this.#leaves(surfaceId, OPENING);

  /** Waits until people see its document, or can't be expected to. */
  readonly opened = async (surfaceId: string): Promise<void> => {
    await this.hasPage(surfaceId);
    // It may have been opened behind another one.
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

  /** The page remembers only ids, and takes the epoch from the snapshot, so that a rebuilt surface is still found. */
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
