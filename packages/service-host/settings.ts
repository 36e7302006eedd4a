import { homedir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { builtFiles, type Place } from "./contract/run-files.ts";

export interface Settings extends Place {
  readonly mode: string;
  readonly files: ReturnType<typeof builtFiles>;
  readonly launchId: string | undefined;
  readonly buildVersion: string | undefined;
  /** The id of the process that stops the services, if it isn't this one. */
  readonly ownerPid: number;
  /** The backend's environment. */
  readonly backendEnv: NodeJS.ProcessEnv;
}

const TEXT = { type: "string" } as const;
const SWITCH = { type: "boolean" } as const;

const OPTIONS = {
  mode: TEXT,
  "project-root": TEXT,
  "user-data-root": TEXT,
  "launch-id": TEXT,
  "build-version": TEXT,
  "distribution-id": TEXT,
  "owner-pid": TEXT,
  "random-ports": SWITCH,
  // An installed native host needs these options. This one notices the launcher's end by its standard input instead.
  "enable-native-runtime": SWITCH,
  "packaged-production": SWITCH,
  "stop-on-launcher-exit": SWITCH,
  "launcher-pid": TEXT,
  "launcher-started-at": TEXT,
};

/**
 * Node can be told to use the proxy in the environment, and then also does so for this computer. The program's own
 * servers can't be reached that way. Node prefers the variable in lower case.
 */
function withoutProxyHere(env: NodeJS.ProcessEnv) {
  const given = env.no_proxy ?? env.NO_PROXY;
  // The star only has its meaning when it is alone.
  const hosts = given === "*" ? given : [given, "127.0.0.1", "localhost"].filter(Boolean).join();
  return { no_proxy: hosts, NO_PROXY: hosts };
}

export function readSettings(args: string[], env: NodeJS.ProcessEnv): Settings {
  const { values } = parseArgs({ args, options: OPTIONS });
  const chosenDataRoot = values["user-data-root"] || env.LUMARO_USER_DATA_ROOT?.trim() || env.QUORVEL_DATA_DIR?.trim();
  const dataRoot = resolve(chosenDataRoot || join(homedir(), ".quorvel"));
  const anyPort = values["random-ports"] || /^(1|true|yes)$/i.test(env.QUORVEL_WINDOWS_RANDOM_PORTS ?? "");
  return {
    mode: values.mode ?? "",
    system: process.platform,
    root: resolve(values["project-root"] ?? "."),
    dataRoot,
    env,
    files: builtFiles(dirname(import.meta.dirname)),
    launchId: values["launch-id"],
    buildVersion: values["build-version"],
    ownerPid: Number(values["owner-pid"]) || process.pid,
    backendEnv: {
      ...env,
      ...withoutProxyHere(env),
      LUMARO_USER_DATA_ROOT: dataRoot,
      QUORVEL_LAUNCH_ID: values["launch-id"],
      QUORVEL_DISTRIBUTION_ID: values["distribution-id"] ?? env.QUORVEL_DISTRIBUTION_ID,
      QUORVEL_WEB_PORT: anyPort ? "0" : (env.QUORVEL_WEB_PORT ?? env.FRONTEND_PORT),
      QUORVEL_API_PORT: anyPort ? "0" : (env.QUORVEL_API_PORT ?? env.API_SERVER_PORT),
    },
  };
}
