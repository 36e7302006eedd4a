/**
 * Measures whether crash protection slows down a start with a full recovery store, or uses the processor in an idle
 * window.
 */
import "../../scripts/prepare.mjs";
import { readFileSync } from "node:fs";
import { cp } from "node:fs/promises";
import { setTimeout as pause } from "node:timers/promises";
import { records, writeGeneration } from "../../pptx-runtime/persistence/testing/journal-records.ts";
import { median, printRatio } from "../../scripts/measure.ts";
import { sumOf } from "../../shared/index.ts";
import { Home, openDeck, type Program } from "../driver/index.ts";
import { largeDeck } from "./large-deck.ts";
import { storeIn } from "./recovery-store.ts";
import { timeStart } from "./start-time.ts";

const GENERATIONS = 500;
const START_ROUNDS = 5;
const SETTLING_MS = 15_000;
const IDLE_MS = 30_000;
const MS_A_TICK = 10;

const SHORT = largeDeck(10, { background: false });
const LONG = largeDeck(200, { background: false });

async function compareStarts(template: Home): Promise<void> {
  for (let index = 0; index < GENERATIONS; index++) {
    await writeGeneration(storeIn(template), `old-${index}`, [records.intent(1), records.saved(1)]);
  }
  const fillStore = (home: Home) => cp(storeIn(template), storeIn(home), { recursive: true });
  const empty: number[] = [];
  const full: number[] = [];
  for (let round = 0; round < START_ROUNDS; round++) {
    empty.push(await timeStart(SHORT));
    full.push(await timeStart(SHORT, fillStore));
  }
  printRatio(`first slide with ${GENERATIONS} old generations`, median(full), "with none", median(empty));
}

/** The processor time of the main process and the browser's processes, in milliseconds. */
async function processorTime(program: Program): Promise<number> {
  const session = await program.browser.newBrowserCDPSession();
  const { processInfo } = await session.send("SystemInfo.getProcessInfo");
  await session.detach();
  const status = readFileSync(`/proc/${program.process.pid}/stat`, "utf8");
  const userAndSystemTicks = status.slice(status.lastIndexOf(")")).split(" ").slice(12, 14).map(Number);
  return sumOf(userAndSystemTicks) * MS_A_TICK + sumOf(processInfo.map(({ cpuTime }) => cpuTime * 1000));
}

async function idleTime(home: Home, deck: Uint8Array): Promise<number> {
  const { program } = await openDeck(home, deck);
  await pause(SETTLING_MS);
  const before = await processorTime(program);
  await pause(IDLE_MS);
  return (await processorTime(program)) - before;
}

const homes = [new Home(), new Home(), new Home()] as const;
try {
  await compareStarts(homes[0]);
  if (process.platform === "linux") {
    const [short, long] = await Promise.all([idleTime(homes[1], SHORT), idleTime(homes[2], LONG)]);
    printRatio("processor time of an idle window of 200 slides", long, "of 10", short);
  } else console.log("The processor time of an idle window is measured on Linux only.");
} finally {
  await Promise.all(homes.map((home) => home.remove()));
}
