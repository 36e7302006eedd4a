import { fileURLToPath } from "node:url";
import type { Plugin } from "vite";

/** The package that decodes the names of characters. For pages, it uses the document, which a worker doesn't have. */
const NAMED_CHARACTERS = "decode-named-character-reference";

export const workerPackages: Plugin = {
  name: "worker-packages",
  enforce: "pre",
  resolveId: (id) => (id === NAMED_CHARACTERS ? fileURLToPath(import.meta.resolve(id)) : undefined),
};
