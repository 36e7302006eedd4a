/** Which program starts. Only the chosen one is loaded. */
import { describeInstallation } from "./main/base/index.ts";

const run =
  process.env.QUORVEL_PPTX_STANDALONE === "1"
    ? (await import("./main/standalone-slides/index.ts")).runStandaloneSlides
    : (await import("./main/launcher/index.ts")).runLauncher;
await run(describeInstallation());
