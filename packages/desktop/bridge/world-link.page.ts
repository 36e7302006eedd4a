/**
 * Connects a page's own scripts with its bridge. Both can access the document, but none of each other's JavaScript
 * objects. They communicate by events on a node that only they know: these are synchronous, and the browser copies
 * their details. Functions and promises are represented by numbers. A manipulated page can only call what it was given
 * anyway.
 */

type Callable = (...args: unknown[]) => unknown;

/** The value that replaces `slot`, an empty object somewhere in the message. */
type Reference = { readonly slot: object } & (
  | { readonly kind: "function" | "promise"; readonly id: number }
  | { readonly kind: "error"; readonly fields: object }
);

type Note =
  | { readonly kind: "expose"; readonly name: string }
  | { readonly kind: "call" | "release"; readonly id: number }
  | { readonly kind: "return"; readonly failed: boolean }
  | { readonly kind: "settle"; readonly id: number; readonly failed: boolean };

interface Parcel {
  readonly note: Note;
  readonly value: unknown;
  readonly references: readonly Reference[];
}

export type LinkWorlds = typeof linkWorlds;

export function linkWorlds(line: EventTarget, side: "page" | "bridge") {
  const lent = new Map<number, Callable>();
  const lentIds = new WeakMap<object, number>();
  const borrowed = new Map<number, WeakRef<Callable>>();
  const awaited = new Map<number, { resolve(value: unknown): void; reject(error: unknown): void }>();
  const forgotten = new FinalizationRegistry<number>((id) => {
    if (!borrowed.get(id)?.deref() && borrowed.delete(id)) post({ kind: "release", id });
  });
  let lastId = 0;
  let returned: { failed: boolean; value: unknown } | undefined;

  const isContainer = (value: unknown): value is Record<string, unknown> =>
    Array.isArray(value) || Object.prototype.toString.call(value) === "[object Object]";

  /** Replaces values. Only lists and records that change are copied. */
  function replaceIn(value: unknown, swap: (value: unknown) => unknown): unknown {
    if (value === null || (typeof value !== "object" && typeof value !== "function")) return value;
    const swapped = swap(value);
    if (swapped !== value || !isContainer(value)) return swapped;
    let copy: object | undefined;
    for (const key of Object.keys(value)) {
      const before = value[key];
      const after = replaceIn(before, swap);
      if (Object.is(before, after)) continue;
      copy ??= Array.isArray(value) ? [...value] : { ...value };
      Object.defineProperty(copy, key, { value: after, enumerable: true, writable: true, configurable: true });
    }
    return copy ?? value;
  }

  function referenceTo(value: unknown): Reference | undefined {
    if (typeof value === "function") {
      const id = lentIds.get(value) ?? ++lastId;
      lentIds.set(value, id);
      lent.set(id, value as Callable);
      return { slot: {}, kind: "function", id };
    }
    if (value instanceof Promise) {
      const id = ++lastId;
      value
        .then((result) => post({ kind: "settle", id, failed: false }, result))
        .catch((error) => post({ kind: "settle", id, failed: true }, error));
      return { slot: {}, kind: "promise", id };
    }
    if (!(value instanceof Error)) return undefined;
    return { slot: {}, kind: "error", fields: { ...value, name: value.name, message: value.message } };
  }

  function resolve(reference: Reference): unknown {
    if (reference.kind === "error") return Object.assign(new Error(), reference.fields);
    const { id } = reference;
    if (reference.kind === "promise") return new Promise((resolve, reject) => awaited.set(id, { resolve, reject }));
    const known = borrowed.get(id)?.deref();
    if (known) return known;
    const proxy: Callable = (...args) => call(id, args);
    borrowed.set(id, new WeakRef(proxy));
    forgotten.register(proxy, id);
    return proxy;
  }

  function post(note: Note, original?: unknown): void {
    const references: Reference[] = [];
    const value = replaceIn(original, (item) => {
      const reference = referenceTo(item);
      if (reference) references.push(reference);
      return reference?.slot ?? item;
    });
    const detail: Parcel = { note, value, references };
    // The other side cancels the event if the browser couldn't copy its details.
    const copied = line.dispatchEvent(new CustomEvent(`from-${side}`, { detail, cancelable: true }));
    if (!copied) throw new TypeError("A value could not be copied between the page and its bridge");
  }

  function call(id: number, args: unknown[]): unknown {
    post({ kind: "call", id }, args);
    const outcome = returned;
    returned = undefined;
    if (outcome?.failed) throw outcome.value;
    return outcome?.value;
  }

  function answerCall(id: number, args: unknown): void {
    try {
      post({ kind: "return", failed: false }, lent.get(id)?.(...(args as unknown[])));
    } catch (error) {
      post({ kind: "return", failed: true }, error);
    }
  }

  function freeze(value: unknown): unknown {
    if (isContainer(value)) Object.values(Object.freeze(value)).forEach(freeze);
    return value;
  }

  function receive({ note, value: sent, references }: Parcel): void {
    const slots = new Map<unknown, unknown>(references.map((reference) => [reference.slot, resolve(reference)]));
    const value = slots.size === 0 ? sent : replaceIn(sent, (item) => slots.get(item) ?? item);
    if (note.kind === "call") answerCall(note.id, value);
    else if (note.kind === "release") lent.delete(note.id);
    else if (note.kind === "return") returned = { failed: note.failed, value };
    else if (note.kind === "settle") {
      awaited.get(note.id)?.[note.failed ? "reject" : "resolve"](value);
      awaited.delete(note.id);
    } else if (note.kind === "expose" && side === "page") {
      Object.defineProperty(globalThis, note.name, { value: freeze(value), enumerable: true });
    }
  }

  line.addEventListener(side === "page" ? "from-bridge" : "from-page", (event) => {
    const parcel = (event as CustomEvent<Parcel | null>).detail;
    if (parcel) receive(parcel);
    else event.preventDefault();
  });

  return { expose: (name: string, api: unknown) => post({ kind: "expose", name }, api) };
}

/** Runs among the page's own scripts, and connects to the bridge before any other script of the page runs. */
export function awaitBridge(link: LinkWorlds, greeting: string): void {
  const accept = (event: Event) => {
    if (event instanceof FocusEvent && event.relatedTarget) link(event.relatedTarget, "page");
  };
  addEventListener(greeting, accept, { once: true });
}
