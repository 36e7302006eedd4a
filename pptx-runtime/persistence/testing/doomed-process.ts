/** A process that saves presentations under conditions that a test's own process could not come back from. */
import { execFileSync } from "node:child_process";
import { chmod, stat } from "node:fs/promises";
import { join } from "node:path";
import { errorCode, errorMessage } from "../../../shared/index.ts";
import { readyToSave, SAVE_KINDS, stepsOf } from "./stepped-save.ts";
import { openTestDocument } from "./test-document.ts";

const NOBODY = 65534;
/** Holds on to what waits for it, so that a halted save keeps its files open. */
const NEVER = new Promise(() => {});
const [scenario = "", folder = ""] = process.argv.slice(2);

const SCENARIOS: Record<string, () => Promise<unknown>> = {
  /** One document for each step of each kind of save, all of them brought to their step and left standing there. */
  async "halt-at-every-step"() {
    const halts = SAVE_KINDS.map(async (kind) => {
      const steps = await stepsOf(join(folder, kind), kind);
      return Promise.all(steps.map((_, index) => haltAt(kind, steps.slice(0, index + 1))));
    });
    return (await Promise.all(halts)).flat();
  },

  /** Documents that are edited, checkpointed and saved without end, so that a kill falls inside the steps too. */
  "keep-saving": () => Promise.all(Array.from({ length: 12 }, (_, index) => keepSaving(join(folder, `${index}`)))),

  /** Root may write anywhere, so the process gives that up first. */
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

  /** A limit on file sizes makes the kernel cut writes short, as a full disk does. */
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

/** The failure's message, then the codes down its chain of causes. */
async function failureOf(save: Promise<unknown>): Promise<unknown[]> {
  const failure = await save.catch((error: unknown) => error);
  const chain: unknown[] = [errorMessage(failure)];
  for (let error = failure; error instanceof Error; error = error.cause) chain.push(errorCode(error));
  return chain;
}

// Listening keeps the process alive until it is killed, and ends it should the test go first.
process.on("disconnect", () => process.exit(1));
process.send?.(await SCENARIOS[scenario]?.());
