/** This isn't exported by index.ts, since benchmarks and screenshots don't load Vitest. */
import { expect, onTestFailed, onTestFinished } from "vitest";
import { Home } from "./program.ts";

/** A home folder for the duration of a test. Uncaught errors in any page or in the main process make the test fail. */
export function testHome(): Home {
  const home = new Home();
  let log = "";
  onTestFailed(() => console.error(log));
  onTestFinished(async ({ task }) => {
    log = home.log + home.backendLog;
    if (task.result?.state === "fail")
      log += (await Promise.all(home.programs.map((program) => program.shown()))).join("\n");
    await home.remove();
    expect(home.programs.flatMap((program) => program.problems)).toEqual([]);
    expect(log).not.toContain("mainProcessFault");
  });
  return home;
}
