/** The page's listeners for an event. If one throws, the error is reported, and the others are still called. */
export class Listeners<Args extends readonly unknown[]> {
  readonly #label: string;
  readonly #all = new Set<(...args: Args) => void>();

  constructor(label: string) {
    this.#label = label;
  }

  get isHeard(): boolean {
    return this.#all.size > 0;
  }

  readonly add = (listener: (...args: Args) => void): (() => void) => {
    assertFunction(listener, `${this.#label} listener`);
    this.#all.add(listener);
    return () => void this.#all.delete(listener);
  };

  emit(...args: Args): void {
    for (const listener of [...this.#all]) {
      try {
        listener(...args);
      } catch (error) {
        reportError(error);
      }
    }
  }
}

/** The handler of a request from the main process. There is only one: a later one replaces it. */
export class HandlerSlot<Handler> {
  readonly #label: string;
  current: Handler | undefined;

  constructor(label: string) {
    this.#label = label;
  }

  readonly set = (handler: Handler): (() => void) => {
    assertFunction(handler, `${this.#label} handler`);
    this.current = handler;
    return () => {
      if (this.current === handler) this.current = undefined;
    };
  };
}

function assertFunction(value: unknown, what: string): void {
  if (typeof value !== "function") throw new TypeError(`${what} must be a function`);
}
