/** Which program starts. Only the chosen one is loaded. */
import { describeInstallation } from "./main/base/index.ts";

const { runStandaloneSlides } = await import("./main/standalone-slides/index.ts");
await runStandaloneSlides(describeInstallation());
