/**
 * The state that the backend's folders share. Each folder is plain functions over this record, and declares its own
 * fields beside them.
 */
import type { Server } from "socket.io";
import type { ClientToServerEvents, ServerToClientEvents } from "../../shared/conversation/index.ts";
import type { AsyncMutex } from "../../shared/index.ts";
import type { KeyVault, Store } from "../store/index.ts";
import type { Settings } from "./settings.ts";

export interface Backend {
  readonly settings: Settings;
  readonly store: Store;
  readonly keys: KeyVault;
  readonly pages: Server<ClientToServerEvents, ServerToClientEvents>;
  /** The origins of our own page. They are known as soon as the ports are. */
  readonly origins: Set<string>;
  /** Runs one copy into a project at a time, so that a repeated request finds the file of the first one. */
  readonly copying: AsyncMutex;
  isStopping: boolean;
}
