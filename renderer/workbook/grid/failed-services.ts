import { Injector } from "@univerjs/core";

interface Resolving {
  resolutionOngoing: number;
  _resolveClassImpl(...given: unknown[]): unknown;
  _resolveFactory(...given: unknown[]): unknown;
}

let isPatched = false;

/**
 * Corrects the grid's detection of circular dependencies. It counts the services that it is creating, but doesn't
 * reduce the count if that fails. After three hundred failures, it would create nothing any more, and people could
 * neither edit nor save.
 */
export function forgetFailedServices(): void {
  if (isPatched) return;
  isPatched = true;
  const prototype = Injector.prototype as unknown as Resolving;
  for (const name of ["_resolveClassImpl", "_resolveFactory"] as const) {
    const create = prototype[name];
    prototype[name] = function (...given) {
      const before = this.resolutionOngoing;
      try {
        return create.apply(this, given);
      } catch (error) {
        this.resolutionOngoing = before;
        throw error;
      }
    };
  }
}
