/** `npm run screens -- FOLDER [WORD]`: walks the program through its screens, and writes a picture of each. */
import { mkdirSync, readdirSync } from "node:fs";
import { resolve } from "node:path";
import { Home } from "../driver/index.ts";
import { Camera, type Walk } from "./camera.ts";

const [folderName, word = ""] = process.argv.slice(2);
if (!folderName) throw new Error("Usage: npm run screens -- FOLDER [WORD]");
const folder = resolve(process.env.INIT_CWD ?? ".", folderName);
mkdirSync(folder, { recursive: true });

for (const file of readdirSync(import.meta.dirname).filter(
  (name) => name.endsWith(".walk.ts") && name.includes(word),
)) {
  const { walk }: { walk: Walk } = await import(`./${file}`);
  const home = new Home();
  const camera = new Camera(folder, file.replace(".walk.ts", ""));
  try {
    await walk(home, camera);
  } catch (error) {
    camera.problems.push(`${file}: ${error instanceof Error ? error.stack : error}`);
  }
  await home.remove();
  for (const problem of [...camera.problems, ...home.programs.flatMap((program) => program.problems)]) {
    console.error(problem);
    process.exitCode = 1;
  }
}
