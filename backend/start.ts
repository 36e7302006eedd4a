import { existsSync } from "node:fs";
import { mkdir, realpath } from "node:fs/promises";
import { join } from "node:path";
import { openStringCipher, type StringCipher } from "@quorvel/desktop/secrets";
import { registerBuiltInAgents } from "../shared/conversation/index.ts";
import { AsyncMutex, waitForAll } from "../shared/index.ts";
import { ConnectorConnections, connectWanted } from "./connectors/connections.ts";
import { LoginCodes } from "./login/codes.ts";
import { KeyVault } from "./models/key-vault.ts";
import { writeProxyHint } from "./network/hint-file.ts";
import { ProxyAgents } from "./network/model-fetch.ts";
import { proxySettings } from "./network/proxy-settings.ts";
import { SlidesServer } from "./office/slides/slides-server.ts";
import { WorkbookServer } from "./office/workbooks/workbook-server.ts";
import { Scheduler } from "./schedules/scheduler.ts";
import { keepCleaning } from "./security/cleanup.ts";
import { createApp } from "./server/app.ts";
import { obtainCertificate } from "./server/certificate.ts";
import { readEarlierPorts, rememberPorts } from "./server/earlier-ports.ts";
import { createListener } from "./server/listener.ts";
import { createSocketServer, serveSocket } from "./server/socket.ts";
import { privateFolder, type Settings } from "./settings.ts";
import { readOwnSkills } from "./skills/own-skills.ts";
import type { Backend } from "./state.ts";
import { Store } from "./store/store.ts";
import { closeInterruptedTurns } from "./turns/interrupted.ts";

const PARTING_TIMEOUT_MS = 2000;

export interface RunningBackend {
  readonly frontendUrl: string;
  readonly apiUrl: string;
  /** Logs in whoever opens it first. */
  loginLink(): string;
  stop(): Promise<void>;
}

export async function startBackend(
  given: Settings,
  openCipher: (folder: string) => Promise<StringCipher | undefined> = (folder) =>
    openStringCipher("Quorvel backend", folder),
): Promise<RunningBackend> {
  registerBuiltInAgents();
  // The slides host speaks of files by their real paths, and pages compare those with ours.
  await mkdir(given.dataRoot, { recursive: true });
  const settings = { ...given, dataRoot: await realpath(given.dataRoot) };
  const folder = privateFolder(settings);
  const store = await Store.open(folder);
  try {
    // The launcher writes it on macOS, when all of an earlier release's data has arrived.
    const carriedRecord = join(settings.dataRoot, "macos-legacy-sync-cursor.json");
    if (existsSync(carriedRecord)) {
      const { adoptEarlierSkills } = await import("./skills/earlier-skills.ts");
      await adoptEarlierSkills(settings, store, carriedRecord);
    }
    const backend: Backend = {
      settings,
      store,
      keys: new KeyVault(store, () => openCipher(folder)),
      proxies: new ProxyAgents(),
      connectors: new ConnectorConnections(),
      loginCodes: new LoginCodes(),
      pages: createSocketServer(),
      origins: new Set(settings.developmentUrl ? [new URL(settings.developmentUrl).origin] : []),
      turns: new Map(),
      pauseReasons: new Map(),
      authorizations: new Map(),
      questions: new Map(),
      secrets: new Map(),
      copying: new AsyncMutex(),
      ownSkills: new Map((await readOwnSkills(settings)).map((skill) => [skill.name, skill])),
      slidesServer: settings.slidesServer && new SlidesServer(settings.slidesServer),
      workbookServer: settings.workbookServer && new WorkbookServer(settings.workbookServer),
      scheduler: new Scheduler(),
      isStopping: false,
    };
    closeInterruptedTurns(backend);
    await writeProxyHint(settings, proxySettings(backend));
    return await serve(backend, folder);
  } catch (error) {
    await store.close();
    throw error;
  }
}

async function serve(backend: Backend, folder: string): Promise<RunningBackend> {
  const listener = createListener(await obtainCertificate(folder), createApp(backend));
  serveSocket(backend, listener.server);
  const ports = await listener.listen(backend.settings, await readEarlierPorts(folder), (port) => {
    for (const host of ["127.0.0.1", "localhost"]) backend.origins.add(`https://${host}:${port}`);
  });
  await rememberPorts(folder, ports);
  connectWanted(backend);
  backend.slidesServer?.usage.start();
  backend.workbookServer?.usage.start();
  backend.scheduler.start(backend);
  const endCleaning = keepCleaning(backend);
  const frontendUrl = `https://127.0.0.1:${ports.webPort}/`;
  let stopped: Promise<void> | undefined;
  const stop = async () => {
    backend.isStopping = true;
    backend.scheduler.stop();
    endCleaning();
    await waitForAll(
      Array.from(backend.turns.values(), (turn) => turn.abandon()),
      PARTING_TIMEOUT_MS,
    );
    backend.slidesServer?.usage.close();
    backend.workbookServer?.usage.close();
    backend.pages.engine.close();
    await Promise.all([listener.close(), backend.connectors.close()]);
    await backend.proxies.close();
    await backend.store.close();
  };
  return {
    frontendUrl,
    apiUrl: `https://127.0.0.1:${ports.apiPort}/`,
    loginLink: () => `${frontendUrl}login/callback?${new URLSearchParams(backend.loginCodes.issue())}`,
    stop: () => (stopped ??= stop()),
  };
}
