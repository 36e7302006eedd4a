// Starts the sidecar from its sources. Its process is started without the arguments for compiling them.
import { register } from "tsx/esm/api";

register();
await import("../sidecar/main.ts");
