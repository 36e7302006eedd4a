/** Not on the face, since benchmarks and the walk through the screens load no Vitest. */
import { expect, onTestFailed, onTestFinished } from "vitest";
import { Home } from "./program.ts";

/** A home that lasts as long as the test. An uncaught error in any page or in the main process fails the test. */
export function testHome(): Home {
  const home = new Home();
  let log = "";
  onTestFailed(() => console.error(log));
  onTestFinished(async () => {
    log = home.log + home.backendLog;
    await home.remove();
    expect(home.programs.flatMap((program) => program.problems)).toEqual([]);
    expect(log).not.toContain("mainProcessFault");
  });
  return home;
}
