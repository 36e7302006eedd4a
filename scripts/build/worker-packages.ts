import { fileURLToPath } from "node:url";
import type { Plugin } from "vite";

/** For pages it asks the document what a character's name means, and a worker has none. */
const NAMED_CHARACTERS = "decode-named-character-reference";

export const workerPackages: Plugin = {
  name: "worker-packages",
  enforce: "pre",
  resolveId: (id) => (id === NAMED_CHARACTERS ? fileURLToPath(import.meta.resolve(id)) : undefined),
};
