/** Typed events. Subscribing returns a function that ends the subscription. */
import { throwUncaught } from "./errors.ts";

export type Unsubscribe = () => void;

type EventMap<Events> = Record<keyof Events, unknown[]>;

/** An event whose default action a listener can prevent, as long as the listener hasn't returned. */
export interface Refusable {
  preventDefault(): void;
}

export class Emitter<Events extends EventMap<Events>> {
  #listeners: { [Name in keyof Events]?: Set<(...args: Events[Name]) => void> } = {};

  on<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): Unsubscribe {
    const listeners = this.#listeners[name] ?? new Set();
    this.#listeners[name] = listeners;
    listeners.add(listener);
    return () => void listeners.delete(listener);
  }

  once<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): Unsubscribe {
    const unsubscribe = this.on(name, (...args) => {
      unsubscribe();
      listener(...args);
    });
    return unsubscribe;
  }

  /** Calls all listeners. If one fails, the others are still called. */
  emit<Name extends keyof Events>(name: Name, ...args: Events[Name]): void {
    for (const listener of [...(this.#listeners[name] ?? [])]) {
      try {
        listener(...args);
      } catch (error) {
        throwUncaught(error);
      }
    }
  }

  clear(): void {
    this.#listeners = {};
  }
}

/** An object whose events others can receive but not raise. */
export class Observable<Events extends EventMap<Events>> {
  protected readonly events = new Emitter<Events>();

  on<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): Unsubscribe {
    return this.events.on(name, listener);
  }

  once<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): Unsubscribe {
    return this.events.once(name, listener);
  }
}

/** Raises an event, and returns whether no listener has refused it. */
export function isUnrefused(raise: (event: Refusable) => void): boolean {
  let refused = false;
  raise({
    preventDefault() {
      refused = true;
    },
  });
  return !refused;
}
