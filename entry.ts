/** Which program starts. Only the chosen one is loaded. */
import { describeInstallation, restartWithoutConsole } from "./main/base/index.ts";

async function chosenProgram() {
  if (process.env.QUORVEL_XLSX_STANDALONE === "1")
    return (await import("./main/workbooks/standalone/index.ts")).runStandaloneSheets;
  if (process.env.QUORVEL_PPTX_STANDALONE === "1")
    return (await import("./main/slides/standalone/index.ts")).runStandaloneSlides;
  return (await import("./main/launcher/index.ts")).runLauncher;
}

if (!(await restartWithoutConsole())) {
  const run = await chosenProgram();
  await run(describeInstallation());
}
