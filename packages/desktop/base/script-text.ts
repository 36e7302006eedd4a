/**
 * Code for a page is written here as ordinary typed functions (the `*.page.ts` files) and sent as their text. Such a
 * function may use nothing of its module but types: what it needs comes in through its arguments.
 */

type AnyFunction = (...args: never[]) => unknown;

/** The TypeScript loader wraps inner functions in calls of this name, which a page doesn't have. */
const LOADER_SHIM = "const __name = (target) => target;";

/**
 * An expression that calls `run` in a page. Arguments are JSON values or functions of the same kind as `run`.
 *
 * The browser compiles a function at once where the word follows a bracket. Any other it would first skim, to read it
 * all again at the call, and a bridge script is long.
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
