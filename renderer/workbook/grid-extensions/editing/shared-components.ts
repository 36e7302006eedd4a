import { ComponentManager } from "@univerjs/ui";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";

/**
 * Keeps popup components, such as the explanation of an invalid cell, when a workbook is closed. Each workbook
 * registers the same components, and the next workbook is opened before the last one is closed, which would remove them
 * for both.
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
