/** A process that saves presentations under conditions that it may not survive. */
import { execFileSync } from "node:child_process";
import { chmod, stat } from "node:fs/promises";
import { join } from "node:path";
import { errorCode, errorMessage } from "../../../shared/index.ts";
import { readyToSave, SAVE_KINDS, stepsOf } from "./stepped-save.ts";
import { openTestDocument } from "./test-document.ts";

const NOBODY = 65534;
/** A promise that never resolves. It keeps a stopped save in memory, and so its files open. */
const NEVER = new Promise(() => {});
const [scenario = "", folder = ""] = process.argv.slice(2);

const SCENARIOS: Record<string, () => Promise<unknown>> = {
  /** Starts a save of each kind for each of its steps, and stops it there. */
  async "halt-at-every-step"() {
    const halts = SAVE_KINDS.map(async (kind) => {
      const steps = await stepsOf(join(folder, kind), kind);
      return Promise.all(steps.map((_, index) => haltAt(kind, steps.slice(0, index + 1))));
    });
    return (await Promise.all(halts)).flat();
  },

  /** Edits, stores and saves documents continuously, so that the process is also killed within steps. */
  "keep-saving": () => Promise.all(Array.from({ length: 12 }, (_, index) => keepSaving(join(folder, `${index}`)))),

  /** Root can write everywhere, so the process changes its user first. */
  async "read-only-folder"() {
    await chmod(folder, 0o777);
    if (process.getuid?.() === 0) process.setuid?.(NOBODY);
    const outcomes = [];
    for (const kind of SAVE_KINDS) {
      const test = await readyToSave(join(folder, kind), kind);
      await chmod(test.documents, 0o500);
      outcomes.push(await failureOf(test.save()));
      await chmod(test.documents, 0o700);
    }
    return outcomes;
  },

  /** With a limit for file sizes, the system interrupts writes as on a full disk. */
  async "disk-fills"() {
    const outcomes = [];
    for (const place of ["blob-temp-write", "temp-write", "journal-append"]) {
      const test = await readyToSave(join(folder, place), "save");
      test.onStep(async (step) => {
        if (step === place) limitFileSize(place === "journal-append" ? (await stat(test.journal)).size + 60 : 2000);
      });
      outcomes.push(await failureOf(test.save()));
      limitFileSize("unlimited");
    }
    return outcomes;
  },
};

async function haltAt(kind: string, steps: string[]) {
  const halt = { kind, steps, folder: join(folder, `${kind}-${steps.length}`) };
  const test = await readyToSave(halt.folder, kind);
  let reached = 0;
  return new Promise((halted) => {
    test.onStep(async () => {
      if (++reached < steps.length) return;
      halted(halt);
      await NEVER;
    });
    void test.save();
  });
}

async function keepSaving(folder: string): Promise<string> {
  const { port, edit } = await openTestDocument(folder);
  const round = async () => {
    await port.checkpoint(edit());
    await port.save(edit());
  };
  await round();
  void (async () => {
    for (;;) await round();
  })();
  return folder;
}

function limitFileSize(bytes: number | "unlimited"): void {
  execFileSync("prlimit", [`--pid=${process.pid}`, `--fsize=${bytes}:`]);
}

/** The error's message, and the codes of all its causes. */
async function failureOf(save: Promise<unknown>): Promise<unknown[]> {
  const failure = await save.catch((error: unknown) => error);
  const chain: unknown[] = [errorMessage(failure)];
  for (let error = failure; error instanceof Error; error = error.cause) chain.push(errorCode(error));
  return chain;
}

// The listener keeps the process running until it is killed, or ends it if the test ends first.
process.on("disconnect", () => process.exit(1));
process.send?.(await SCENARIOS[scenario]?.());
