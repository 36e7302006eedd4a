import { create } from "zustand";
import { normalizePath } from "../../../shared/index.ts";
import type { SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { waitForEditors } from "../chat/index.ts";
import type { SurfaceClient } from "./client.ts";

type OpeningAttempt =
  | { readonly status: "opening"; readonly surface: Promise<SurfaceHandle> }
  | { readonly status: "failed"; readonly error: unknown };

/** The key of a thread's file. Two threads have different keys for the same path. */
export const fileKey = (threadId: string, path: string) => `${threadId}\n${normalizePath(path)}`;

/** Opens the files of threads in editors of one kind. */
export class SurfaceOpenings {
  /** Attempts that are under way or have failed, by `fileKey`. A new attempt replaces a failed one. */
  readonly useAttempts = create<Readonly<Record<string, OpeningAttempt | undefined>>>(() => ({}));
  readonly #client: SurfaceClient;
  readonly #open: (threadId: string, path: string) => Promise<SurfaceHandle>;
  /** By `fileKey`, what settles when the document can be worked on. */
  readonly #loading = new Map<string, Promise<void>>();

  constructor(client: SurfaceClient, open: (threadId: string, path: string) => Promise<SurfaceHandle>) {
    this.#client = client;
    this.#open = open;
    waitForEditors((threadId) => {
      const loading = [...this.#loading].filter(([key]) => key.startsWith(fileKey(threadId, "")));
      return loading.length > 0 ? Promise.all(loading.map(([, ready]) => ready)) : undefined;
    });
  }

  /** Opens a file. Calls for the same file at the same time share one attempt, so that it never gets two editors. */
  readonly ensure = (threadId: string, path: string): Promise<SurfaceHandle> => {
    const key = fileKey(threadId, path);
    const running = this.useAttempts.getState()[key];
    if (running?.status === "opening") return running.surface;
    const surface = this.#open(threadId, path);
    this.useAttempts.setState({ [key]: { status: "opening", surface } });
    const isReady = surface.then(({ surfaceId }) => this.#client.opened(surfaceId));
    this.#loading.set(
      key,
      isReady.catch(() => {}).finally(() => this.#loading.delete(key)),
    );
    surface.then(
      () => this.useAttempts.setState({ [key]: undefined }),
      (error) => this.useAttempts.setState({ [key]: { status: "failed", error } }),
    );
    return surface;
  };

  /** Waits for an attempt that is under way, however it ends. */
  readonly settled = async (threadId: string, path: string): Promise<void> => {
    const attempt = this.useAttempts.getState()[fileKey(threadId, path)];
    if (attempt?.status === "opening") await attempt.surface.catch(() => {});
  };
}
