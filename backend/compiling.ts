/**
 * How the engine compiles WebAssembly, which SQLite and Node's web client are. The browser starts beside us, and needs the
 * processor. Imported first: what is compiled already keeps the settings that it was compiled with.
 */
import { setFlagsFromString } from "node:v8";

// It would take every core at once.
setFlagsFromString("--wasm-num-compilation-tasks=1");
// A large function would be compiled again, for speed, after a few rounds of its loop. That takes longer than our start.
setFlagsFromString("--wasm-tiering-budget=2000000000");
