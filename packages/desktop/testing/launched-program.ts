/** A small program for testing launches. It writes each event as a line of JSON to `events` in its folder. */
import { appendFileSync } from "node:fs";
import { join } from "node:path";
import { DesktopApp } from "../index.ts";

const folder = process.env.PROGRAM_FOLDER ?? ".";
const app = new DesktopApp({ name: "launched", userDataFolder: folder });
const record = (...event: unknown[]) => appendFileSync(join(folder, "events"), `${JSON.stringify(event)}\n`);

app.on("second-instance", ({ args, data }) => {
  record("second-instance", args, data);
  app.relaunch(["--again"]);
  void app.quit();
});
app.on("open-file", (path) => record("open-file", path));
app.once("before-quit", (event) => {
  event.preventDefault();
  record("quit held back");
  setImmediate(() => app.quit());
});

const isFirst = await app.requestSingleInstanceLock({ paths: ["a.pptx"] });
if (isFirst) record("first", process.argv.slice(2));
if (!isFirst || process.argv.includes("--again")) await app.exit(0);
