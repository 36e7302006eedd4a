import { homedir } from "node:os";
import { join, resolve } from "node:path";

export interface Settings {
  readonly dataRoot: string;
  /** The built conversation page. */
  readonly pageFolder: string;
  /** 0 takes any free one. */
  readonly webPort: number;
  readonly apiPort: number;
  readonly desktopCapability?: string | undefined;
  readonly distributionId?: string | undefined;
  readonly developmentUrl?: string | undefined;
}

export function readSettings(env: NodeJS.ProcessEnv, buildFolder: string): Settings {
  const text = (name: string) => env[name]?.trim() || undefined;
  const port = (name: string, usual: number) => {
    const value = Number(text(name) ?? usual);
    if (!Number.isInteger(value) || value < 0 || value > 65_535) throw new Error(`${name} is no port number`);
    return value;
  };
  return {
    dataRoot: resolve(text("LUMARO_USER_DATA_ROOT") ?? text("QUORVEL_DATA_DIR") ?? join(homedir(), ".quorvel")),
    pageFolder: join(buildFolder, "pages", "conversation"),
    webPort: port("QUORVEL_WEB_PORT", 3003),
    apiPort: port("QUORVEL_API_PORT", 3004),
    desktopCapability: text("QUORVEL_DESKTOP_CAPABILITY_TOKEN"),
    distributionId: text("QUORVEL_DISTRIBUTION_ID"),
    developmentUrl: text("QUORVEL_DESKTOP_DEV_FRONTEND_URL"),
  };
}
