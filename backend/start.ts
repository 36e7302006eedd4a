import { join } from "node:path";
import { openStringCipher, type StringCipher } from "@quorvel/desktop/secrets";
import { registerBuiltInAgents } from "../shared/conversation/index.ts";
import { LoginCodes } from "./login/codes.ts";
import { KeyVault } from "./models/key-vault.ts";
import { createApp } from "./server/app.ts";
import { obtainCertificate } from "./server/certificate.ts";
import { createListener } from "./server/listener.ts";
import { createSocketServer, serveSocket } from "./server/socket.ts";
import type { Settings } from "./settings.ts";
import type { Backend } from "./state.ts";
import { Store } from "./store/store.ts";
import { closeInterruptedTurns } from "./turns/interrupted.ts";

export interface RunningBackend {
  readonly frontendUrl: string;
  readonly apiUrl: string;
  /** Logs in whoever opens it first. */
  loginLink(): string;
  stop(): Promise<void>;
}

export async function startBackend(
  settings: Settings,
  openCipher: (folder: string) => Promise<StringCipher | undefined> = (folder) =>
    openStringCipher("Quorvel backend", folder),
): Promise<RunningBackend> {
  registerBuiltInAgents();
  const folder = join(settings.dataRoot, "backend");
  const store = await Store.open(folder);
  try {
    const backend: Backend = {
      settings,
      store,
      keys: new KeyVault(store, () => openCipher(folder)),
      loginCodes: new LoginCodes(),
      pages: createSocketServer(),
      origins: new Set(settings.developmentUrl ? [new URL(settings.developmentUrl).origin] : []),
      turns: new Map(),
      pauseReasons: new Map(),
      isStopping: false,
    };
    closeInterruptedTurns(backend);
    return await serve(backend, folder);
  } catch (error) {
    await store.close();
    throw error;
  }
}

async function serve(backend: Backend, folder: string): Promise<RunningBackend> {
  const listener = createListener(await obtainCertificate(folder), createApp(backend));
  serveSocket(backend, listener.server);
  const { webPort, apiPort } = await listener.listen(backend.settings, (port) => {
    for (const host of ["127.0.0.1", "localhost"]) backend.origins.add(`https://${host}:${port}`);
  });
  const frontendUrl = `https://127.0.0.1:${webPort}/`;
  let stopped: Promise<void> | undefined;
  const stop = async () => {
    backend.isStopping = true;
    for (const turn of backend.turns.values()) turn.abandon();
    backend.pages.engine.close();
    await listener.close();
    await backend.store.close();
  };
  return {
    frontendUrl,
    apiUrl: `https://127.0.0.1:${apiPort}/`,
    loginLink: () => `${frontendUrl}login/callback?${new URLSearchParams(backend.loginCodes.issue())}`,
    stop: () => (stopped ??= stop()),
  };
}
