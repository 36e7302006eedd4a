import { readFileSync } from "node:fs";
import { Script } from "node:vm";
import { scriptAsFunction } from "../base/script-text.ts";
import type { BridgeDefinition } from "./bridge-host.ts";

const known = new WeakMap<BridgeDefinition, () => void>();

/**
 * Returns a function that reads a bridge's script for its pages. It is read and checked only once, which can be done
 * before there is a page.
 */
export function readBridgeScript(bridge: BridgeDefinition): () => void {
  const earlier = known.get(bridge);
  if (earlier) return earlier;
  const { script } = bridge;
  const source = "source" in script ? script.source : readFileSync(script.path, "utf8");
  // A syntax error in the page would also prevent the code that reports errors.
  new Script(source);
  const run = scriptAsFunction(source);
  known.set(bridge, run);
  return run;
}
