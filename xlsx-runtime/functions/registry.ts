/** Replaces functions in the engine's registry. */
import type { Ctor } from "@univerjs/core";
import {
  ALL_IMPLEMENTED_FUNCTIONS,
  type BaseFunction,
  type IFunctionNames,
  type IFunctionService,
} from "@univerjs/engine-formula";

const classes = new Map<unknown, Ctor<BaseFunction>>(ALL_IMPLEMENTED_FUNCTIONS.map(([Own, name]) => [name, Own]));

/** Creates one of the engine's own functions. */
export function ofEngine(name: IFunctionNames, as = name): BaseFunction | undefined {
  const Own = classes.get(name);
  return Own && new Own(as);
}

/** A replacement for a function. `make` receives the engine's own. */
export interface Replacement {
  readonly name: IFunctionNames;
  make(replaced: BaseFunction | undefined): BaseFunction | undefined;
}

/**
 * Registers replacements. The engine may register its own functions later, when it starts, so the registry is checked
 * again at the end of the current task.
 */
export function registerExecutors(registry: IFunctionService, replacements: readonly Replacement[]): () => void {
  const replaced = new Map<IFunctionNames, BaseFunction | undefined>();
  const own = new Map<IFunctionNames, BaseFunction>();
  const register = () => {
    for (const { name, make } of replacements) {
      const current = registry.getExecutor(name) ?? undefined;
      if (current && current === own.get(name)) continue;
      const executor = make(current);
      if (!executor) continue;
      replaced.set(name, current);
      own.set(name, executor);
      registry.registerExecutors(executor);
    }
  };
  register();
  const timer = setTimeout(register);
  return () => {
    clearTimeout(timer);
    for (const [name, executor] of replaced) {
      if (executor) registry.registerExecutors(executor);
      else registry.unregisterExecutors(name);
    }
  };
}
