/** Measures the time that the launcher itself adds to the program's start. */
import "../../scripts/prepare.mjs";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { build } from "vite";
import { BUILD_FOLDER } from "../../scripts/build/folder.mjs";
import { nodePrograms } from "../../scripts/build/targets.ts";
import { median, printRatio, sideBySide } from "../../scripts/measure.ts";
import { Home, START_PATIENCE_MS, startLauncher, until } from "../driver/index.ts";
import { FREE_PORTS, launch } from "./processes.ts";

const ROUNDS = 7;
const BACKEND = [join(BUILD_FOLDER, "backend", "main.js")];
/** These services never answer, so that the splash page stays. */
const NO_SERVICES = { QUORVEL_DESKTOP_DEV_FRONTEND_URL: "https://127.0.0.1:2/" };
const BARE_PLATFORM = pathToFileURL(join(BUILD_FOLDER, "bare-platform", "index.js"));

function loggedAt(home: Home, text: string): Promise<number> {
  const line = () => home.log.split("\n").find((entry) => entry.includes(text));
  return until(text, line, START_PATIENCE_MS).then((entry) => Date.parse(entry.slice(0, entry.indexOf(" "))));
}

async function inNewHome<Result>(work: (home: Home) => Promise<Result>): Promise<Result> {
  const home = new Home();
  return work(home).finally(() => home.remove());
}

function startProgram({ folder }: Home, args: string[]) {
  const env = { ...process.env, ...FREE_PORTS, HOME: folder, XDG_CONFIG_HOME: folder };
  return spawn(process.execPath, args, { env, stdio: ["ignore", "pipe", "inherit"] });
}

/** The time until the program's first line of output. */
async function timeProgram(home: Home, args: string[]): Promise<number> {
  const start = Date.now();
  const child = startProgram(home, args);
  await once(child.stdout, "data");
  const elapsed = Date.now() - start;
  child.kill();
  await once(child, "exit");
  return elapsed;
}

/** Starts only the desktop platform from the same build, to show a page. */
function bareWindow(home: Home, load: string): Promise<number> {
  const script = `const { DesktopApp } = await import(${JSON.stringify(BARE_PLATFORM)});
    const app = new DesktopApp({ name: "bare" });
    await app.start({ headless: true, acceptsCertificate: () => true });
    const options = { bounds: { width: 1440, height: 900 }, firstPartyWith: "https://127.0.0.1" };
    await (await app.createWindow(options)).page.${load};
    console.log("shown");`;
  return timeProgram(home, ["--input-type=module", "--eval", script]);
}

const emptyWindow = (home: Home) =>
  bareWindow(home, `loadFile(${JSON.stringify(home.write("bare/index.html", "<p>bare"))})`);

async function fullStart(home: Home, end: string, env?: NodeJS.ProcessEnv): Promise<number> {
  const start = Date.now();
  launch(home, [], env);
  return (await loggedAt(home, end)) - start;
}

await build(nodePrograms("bare-platform", { index: "packages/desktop/index.ts" }));
const services = new Home();
const backend = startProgram(services, BACKEND);
const [greeting] = await once(backend.stdout, "data");
const address = /https:\/\/127\.0\.0\.1:\d+\//.exec(greeting)?.[0];
const rounds: Record<"window" | "page" | "backend" | "splash" | "ready", number>[] = [];
for (let round = 0; round < ROUNDS; round++) {
  rounds.push({
    window: await inNewHome(emptyWindow),
    page: await inNewHome((home) => bareWindow(home, `load(${JSON.stringify(address)})`)),
    backend: await inNewHome((home) => timeProgram(home, BACKEND)),
    splash: await inNewHome((home) => fullStart(home, "splash shown", NO_SERVICES)),
    ready: await inNewHome((home) => fullStart(home, "iii ready")),
  });
}
const typical = (name: keyof (typeof rounds)[number]) => median(rounds.map((round) => round[name]));
const slower = Math.max(typical("window"), typical("backend"));
printRatio("splash", typical("splash"), "a bare window", typical("window"));
printRatio("READY", typical("ready"), "the slower of window and backend", slower);
printRatio("READY", typical("ready"), "its page in a bare window, from a backend that runs", typical("page"));
backend.kill();
await once(backend, "exit");
await services.remove();

await inNewHome(async (home) => {
  const { program } = await startLauncher(home);
  // An invalid mode makes the launcher exit as soon as it has loaded.
  const loadOnly = () => launch(home, [], { QUORVEL_PPTX_SURFACE_MODE: "none" }).exited;
  const { second, load } = await sideBySide(9, { second: () => once(program.launchAgain([]), "exit"), load: loadOnly });
  printRatio("a second launch", second, "the launcher's load", load);
});
