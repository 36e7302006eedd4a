// The sidecar from its sources. It is started without the arguments that would compile them.
import { register } from "tsx/esm/api";

register();
await import("../sidecar/main.ts");
