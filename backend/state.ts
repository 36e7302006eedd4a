/** What the backend's folders share. Each of them is plain functions over this record. */
import type { Server } from "socket.io";
import type { ClientToServerEvents, QueuePauseReason, ServerToClientEvents } from "../shared/conversation/index.ts";
import type { AsyncMutex } from "../shared/index.ts";
import type { ConnectorConnections } from "./connectors/connections.ts";
import type { WaitingAuthorization } from "./interactions/authorizations.ts";
import type { WaitingQuestions } from "./interactions/questions.ts";
import type { LoginCodes } from "./login/codes.ts";
import type { KeyVault } from "./models/key-vault.ts";
import type { ProxyAgents } from "./network/model-fetch.ts";
import type { SlidesServer } from "./office/slides/slides-server.ts";
import type { WorkbookServer } from "./office/workbooks/workbook-server.ts";
import type { Scheduler } from "./schedules/scheduler.ts";
import type { Settings } from "./settings.ts";
import type { StoredSkill } from "./skills/stored-skill.ts";
import type { Store } from "./store/store.ts";
import type { Secrets } from "./turns/secrets.ts";
import type { Turn } from "./turns/turn.ts";

export interface Backend {
  readonly settings: Settings;
  readonly store: Store;
  readonly keys: KeyVault;
  readonly proxies: ProxyAgents;
  readonly connectors: ConnectorConnections;
  readonly loginCodes: LoginCodes;
  readonly pages: Server<ClientToServerEvents, ServerToClientEvents>;
  /** Where our own page may be, known once the ports are. */
  readonly origins: Set<string>;
  /** These two by thread. */
  readonly turns: Map<string, Turn>;
  readonly pauseReasons: Map<string, QueuePauseReason>;
  /** These two by request. */
  readonly authorizations: Map<string, WaitingAuthorization>;
  readonly questions: Map<string, WaitingQuestions>;
  /** Of messages whose turn has not begun, by their ids. They never reach the disk. */
  readonly secrets: Map<string, Secrets>;
  /** Files come into projects one at a time, so that a repeated request finds what the first has made. */
  readonly copying: AsyncMutex;
  /** Those that the person has added, by name. */
  readonly ownSkills: Map<string, StoredSkill>;
  readonly slidesServer: SlidesServer | undefined;
  readonly workbookServer: WorkbookServer | undefined;
  readonly scheduler: Scheduler;
  isStopping: boolean;
}
