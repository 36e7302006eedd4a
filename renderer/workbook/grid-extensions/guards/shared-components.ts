import { ComponentManager } from "@univerjs/ui";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";

/**
 * Each workbook brings some of the grid's small windows along, such as the one that says why a marked cell is wrong. The
 * next workbook comes before the last one is closed, which would take them away from both.
 */
export function keepSharedComponents({ univer }: GridRuntime): Disposer {
  const components = univer.__getInjector().get(ComponentManager);
  const latest = new Map<string, symbol>();
  return wrapMethod(components, "register", (register) => (name, component, options) => {
    const registration = register(name, component, options);
    const own = Symbol(name);
    latest.set(name, own);
    return { dispose: () => latest.get(name) === own && registration.dispose() };
  });
}
