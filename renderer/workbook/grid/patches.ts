import { IUniverInstanceService, UniverInstanceType } from "@univerjs/core";
import type { GridRuntime } from "./runtime.ts";

/** Undoes a change to the grid. */
export type Disposer = () => void;

/** Combines several disposers into one, which calls them in reverse order. */
export function inReverse(disposers: readonly Disposer[]): Disposer {
  return () => {
    for (const dispose of disposers.toReversed()) dispose();
  };
}

/** Replaces a method of a service. `wrap` receives the original, and returns the new one. */
export function wrapMethod<Service extends object, Name extends keyof Service>(
  service: Service,
  name: Name,
  wrap: (own: Service[Name]) => Service[Name],
): Disposer {
  const own = service[name];
  if (typeof own !== "function") throw new Error(`The grid has no method ${String(name)}`);
  const isInherited = !Object.hasOwn(service, name);
  service[name] = wrap(own.bind(service));
  return () => {
    if (isInherited) delete service[name];
    else service[name] = own;
  };
}

/** Calls `install` when the first workbook is created, since services for sheets don't exist before. */
export function whenSheetsStart({ univer }: Pick<GridRuntime, "univer">, install: () => Disposer): Disposer {
  let uninstall: Disposer | undefined;
  const subscription = univer
    .__getInjector()
    .get(IUniverInstanceService)
    .getTypeOfUnitAdded$(UniverInstanceType.UNIVER_SHEET)
    .subscribe(() => {
      uninstall ??= install();
    });
  return () => {
    subscription.unsubscribe();
    uninstall?.();
  };
}
