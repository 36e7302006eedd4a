import { existsSync } from "node:fs";
import { mkdir, realpath } from "node:fs/promises";
import { join } from "node:path";
import { openStringCipher, type StringCipher } from "@quorvel/desktop/secrets";
import { PRIVATE_FOLDER_MODE } from "../machine/index.ts";
import { registerBuiltInAgents } from "../shared/conversation/index.ts";
import { AsyncMutex, waitForAll } from "../shared/index.ts";
import { type Backend, privateFolder, type Settings } from "./base/index.ts";
import { ConnectorConnections, connectWanted } from "./connectors/index.ts";
import { closeRooms } from "./files/index.ts";
import { LoginCodes } from "./login/index.ts";
import { ProxyAgents, proxySettings, writeProxyHint } from "./network/index.ts";
import { SlidesServer, WorkbookServer } from "./office/index.ts";
import { Scheduler } from "./scheduler/index.ts";
import { keepCleaning } from "./security/index.ts";
import {
  createApp,
  createListener,
  createSocketServer,
  obtainCertificate,
  readEarlierPorts,
  rememberPorts,
  serveSocket,
} from "./server/index.ts";
import { adoptEarlierSkills, readOwnSkills } from "./skills/index.ts";
import { isDamaged, KeyVault, Store } from "./store/index.ts";
import { closeInterruptedTurns } from "./turns/index.ts";

const PARTING_TIMEOUT_MS = 2000;

interface RunningBackend {
  readonly frontendUrl: string;
  readonly apiUrl: string;
  /** Resolves if the database turns out to be damaged. A restart repairs it. */
  readonly damaged: Promise<void>;
  /** Returns a link that logs in the first person who opens it. */
  loginLink(): string;
  stop(): Promise<void>;
}

type OpenCipher = (folder: string) => Promise<StringCipher | undefined>;

const openSystemCipher: OpenCipher = (folder) => openStringCipher("Quorvel backend", folder);

export async function startBackend(given: Settings, openCipher = openSystemCipher): Promise<RunningBackend> {
  registerBuiltInAgents();
  try {
    return await startOnce(given, openCipher);
  } catch (error) {
    // The store has recorded the damage, and opens with all data that can be read.
    if (isDamaged(error)) return startOnce(given, openCipher);
    throw error;
  }
}

async function startOnce(given: Settings, openCipher: OpenCipher): Promise<RunningBackend> {
  // The path has to be the real one, since the slides host uses real paths, and pages compare these with ours.
  await mkdir(given.dataRoot, { recursive: true, mode: PRIVATE_FOLDER_MODE });
  const settings = { ...given, dataRoot: await realpath(given.dataRoot) };
  const folder = privateFolder(settings);
  const store = await Store.open(folder);
  try {
    await closeRooms(settings.dataRoot);
    // On macOS, the launcher writes this file when it has copied all data of an earlier release.
    const carriedRecord = join(settings.dataRoot, "macos-legacy-sync-cursor.json");
    if (existsSync(carriedRecord)) await adoptEarlierSkills(settings, store, carriedRecord);
    const scheduler = new Scheduler();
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
      scheduler,
      isStopping: false,
    };
    closeInterruptedTurns(backend);
    await writeProxyHint(settings, proxySettings(backend));
    return await serve(backend, scheduler, folder);
  } catch (error) {
    await store.close();
    throw error;
  }
}

async function serve(backend: Backend, scheduler: Scheduler, folder: string): Promise<RunningBackend> {
  const listener = createListener(await obtainCertificate(backend.settings), createApp(backend));
  serveSocket(backend, listener.server);
  const ports = await listener.listen(backend.settings, await readEarlierPorts(folder), (port) => {
    for (const host of ["127.0.0.1", "localhost"]) backend.origins.add(`https://${host}:${port}`);
  });
  await rememberPorts(folder, ports);
  connectWanted(backend);
  backend.slidesServer?.usage.start();
  backend.workbookServer?.usage.start();
  scheduler.start(backend);
  const endCleaning = keepCleaning(backend);
  const frontendUrl = `https://127.0.0.1:${ports.webPort}/`;
  let stopped: Promise<void> | undefined;
  const stop = async () => {
    backend.isStopping = true;
    scheduler.stop();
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
    damaged: backend.store.damaged,
    loginLink: () => `${frontendUrl}login/callback?${new URLSearchParams(backend.loginCodes.issue())}`,
    stop: () => (stopped ??= stop()),
  };
}
