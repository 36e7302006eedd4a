/**
 * Converts functions to code for a page. They are written as ordinary typed functions in `*.page.ts` files. Such a
 * function can only use the types of its module, and gets everything else as arguments.
 */

type AnyFunction = (...args: never[]) => unknown;

/** The TypeScript loader wraps inner functions in calls of this function, which pages don't have. */
const LOADER_SHIM = "const __name = (target) => target;";

/**
 * An expression that calls `run` in a page. The arguments are JSON values or functions of the same kind as `run`.
 *
 * The function is in parentheses, so that the browser compiles it immediately. Otherwise, it would only scan the code
 * first and read it again at the call, which takes time for a long bridge script.
 */
export function callText<Run extends AnyFunction>(run: Run, ...args: Parameters<Run>): string {
  return `(function () { ${LOADER_SHIM} return (${run})(${args.map(argumentText).join(", ")}); })()`;
}

/** A function that can only be passed to `callText`, made from a script's text. */
export function scriptAsFunction(source: string): () => void {
  const standsForScript = () => undefined;
  return Object.assign(standsForScript, { toString: () => `function () {\n${source}\n}` });
}

function argumentText(value: unknown): string {
  return typeof value === "function" ? `(${value})` : (JSON.stringify(value) ?? "undefined");
}
