import { homedir } from "node:os";
import { dirname, join, resolve } from "node:path";

export interface EditorServerSettings {
  readonly url: string;
  /** The desktop's secret for this launch. It also signs data that pass through the page. */
  readonly processToken: string;
}

export interface Settings {
  readonly dataRoot: string;
  /** The folder of the installation, which can have an add-in for Excel. */
  readonly projectRoot: string;
  /** The built conversation page. */
  readonly pageFolder: string;
  /** The folder of the gallery's examples, which the build has created. */
  readonly examplesFolder?: string | undefined;
  /** The port, or 0 for any free one. */
  readonly webPort: number;
  readonly apiPort: number;
  /**
   * Whether other ports can be used. This is the case if nobody has chosen them, since another user of this computer or
   * Windows may use the defaults.
   */
  readonly mayUseOtherPorts?: boolean | undefined;
  readonly desktopCapability?: string | undefined;
  readonly distributionId?: string | undefined;
  /** The definitions of all editions, as the package carries them. */
  readonly distributions?: string | undefined;
  readonly developmentUrl?: string | undefined;
  /** The settings of the slides editor's agent server. Undefined without the desktop. */
  readonly slidesServer?: EditorServerSettings | undefined;
  readonly workbookServer?: EditorServerSettings | undefined;
  readonly questionCountdownMs?: number | undefined;
  /** The folder where programs keep their settings, for notes to the launcher. */
  readonly configFolder?: string | undefined;
}

/** The folder for the database and the certificate with its key. Pages and agents can't access it. */
export function privateFolder({ dataRoot }: Settings): string {
  return join(dataRoot, "backend");
}

export function readSettings(env: NodeJS.ProcessEnv, buildFolder: string): Settings {
  const text = (name: string) => env[name]?.trim() || undefined;
  const port = (name: string, usual: number) => {
    const value = Number(text(name) ?? usual);
    if (!Number.isInteger(value) || value < 0 || value > 65_535) throw new Error(`${name} is no port number`);
    return value;
  };
  const server = (nonce: string, portName: string, usualPort: number) => {
    const processToken = text(nonce);
    return processToken ? { url: `http://127.0.0.1:${port(portName, usualPort)}`, processToken } : undefined;
  };
  return {
    dataRoot: resolve(text("LUMARO_USER_DATA_ROOT") ?? text("QUORVEL_DATA_DIR") ?? join(homedir(), ".quorvel")),
    projectRoot: text("QUORVEL_PROJECT_ROOT") ?? dirname(buildFolder),
    pageFolder: join(buildFolder, "pages", "conversation"),
    examplesFolder: join(buildFolder, "examples"),
    webPort: port("QUORVEL_WEB_PORT", 3003),
    apiPort: port("QUORVEL_API_PORT", 3004),
    mayUseOtherPorts: !text("QUORVEL_WEB_PORT") && !text("QUORVEL_API_PORT"),
    desktopCapability: text("QUORVEL_DESKTOP_CAPABILITY_TOKEN"),
    distributionId: text("QUORVEL_DISTRIBUTION_ID"),
    distributions: text("QUORVEL_BUNDLED_DISTRIBUTIONS_JSON"),
    developmentUrl: text("QUORVEL_DESKTOP_DEV_FRONTEND_URL"),
    slidesServer: server("QUORVEL_PPTX_SURFACE_NONCE", "TOVEL_PPTX_MCP_PORT", 27_201),
    workbookServer: server("QUORVEL_XLSX_SURFACE_NONCE", "TOVEL_XLSX_MCP_PORT", 27_203),
    questionCountdownMs: Number(text("QUORVEL_QUESTION_COUNTDOWN_MS")) || undefined,
    configFolder: configFolder(env),
  };
}

function configFolder(env: NodeJS.ProcessEnv): string {
  if (process.platform === "win32") return env.APPDATA ?? join(homedir(), "AppData", "Roaming");
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support");
  return env.XDG_CONFIG_HOME || join(homedir(), ".config");
}
