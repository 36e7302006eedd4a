/** The engine that reads glyphs and shapes text. It loads in the background, once for the process. */
import type * as HarfBuzz from "harfbuzzjs";

export type FontEngine = typeof HarfBuzz;

let engine: FontEngine | undefined;
let loading: Promise<void> | undefined;

/** The font engine. Undefined until it has loaded, and permanently if it can't be: text is then measured by estimates. */
export function fontEngine(): FontEngine | undefined {
  return engine;
}

/** Starts loading the engine, and resolves when it has loaded or failed, or after the time limit. Never rejects. */
export function fontEngineReady(timeoutMs: number): Promise<void> {
  loading ??= import("harfbuzzjs").then(
    (loaded) => {
      engine = loaded;
    },
    () => undefined,
  );
  const ended = loading;
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, timeoutMs).unref();
    void ended.then(() => {
      clearTimeout(timer);
      resolve();
    });
  });
}
