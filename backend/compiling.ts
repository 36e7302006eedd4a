/**
 * Limits the compilation of WebAssembly, which is used by SQLite and Node's web client. The browser starts at the same
 * time and needs the processor. This is imported first, since it only affects code that isn't compiled yet.
 */
import { setFlagsFromString } from "node:v8";

// By default, all cores are used at once.
setFlagsFromString("--wasm-num-compilation-tasks=1");
// By default, large functions are compiled again after a few rounds of their loops. This takes longer than it saves
// during the start.
setFlagsFromString("--wasm-tiering-budget=2000000000");
