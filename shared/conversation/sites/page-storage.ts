/**
 * Scripts that give a page a `localStorage` of its own. The browser's can't be used in a sandboxed frame, and pages
 * opened from the disk all share one, in which they would overwrite each other's entries.
 */

/** Creates a storage on top of a `store` with some of the methods of a `Map`. */
const STORAGE = `(store) => {
  const methods = {
    getItem: (key) => store.get(String(key)) ?? null,
    setItem: (key, value) => void store.set(String(key), String(value)),
    removeItem: (key) => void store.delete(String(key)),
    clear: () => [...store.keys()].forEach((key) => store.delete(key)),
    key: (index) => [...store.keys()][index] ?? null,
    get length() { return [...store.keys()].length; },
  };
  const isEntry = (name) => typeof name === "string" && store.get(name) !== undefined;
  return new Proxy(Object.create(methods), {
    get: (area, name) => (name in methods || !isEntry(name) ? area[name] : store.get(name)),
    set: (_, name, value) => (methods.setItem(name, value), true),
    has: (area, name) => name in area || isEntry(name),
    deleteProperty: (_, name) => (methods.removeItem(name), true),
    ownKeys: () => [...store.keys()],
    getOwnPropertyDescriptor: (_, name) =>
      isEntry(name) ? { value: store.get(name), writable: true, enumerable: true, configurable: true } : undefined,
  });
}`;

/**
 * Tells whether what somebody has entered would be lost if the page was loaded again. The returned function is called
 * when the page has stored something. Then fields that it has cleared, and the one that was just changed, count as
 * saved. Checkboxes and the like never count, since they are easily set again.
 */
const HALF_FILLED = `(tell) => {
  const entered = new Set();
  let changing;
  const report = () => tell({ isHalfFilled: entered.size > 0 });
  const isLeft = ({ isConnected, isContentEditable, type, textContent, value }) =>
    isConnected && !/^(checkbox|radio|select)/.test(type) && (isContentEditable ? textContent : value);
  const note = ({ isTrusted, target }) => {
    if (!isTrusted) return;
    changing = target;
    entered.add(target);
    setTimeout(() => {
      changing = undefined;
      report();
    });
  };
  addEventListener("input", note, true);
  addEventListener("change", note, true);
  report();
  return () => {
    const own = changing;
    setTimeout(() => {
      for (const field of entered) if (field === own || !isLeft(field)) entered.delete(field);
      report();
    });
  };
}`;

/**
 * For a page opened from the disk. Its entries are in the browser's storage, with `name` before their keys. Elsewhere
 * the script has no effect.
 */
export function ownStorageScript(name: string): string {
  return `if (location.protocol === "file:") {
  const own = localStorage, name = ${JSON.stringify(`${name}:`)};
  const value = (${STORAGE})({
    get: (key) => own.getItem(name + key) ?? undefined,
    set: (key, value) => own.setItem(name + key, value),
    delete: (key) => own.removeItem(name + key),
    keys: () => Object.keys(own).filter((key) => key.startsWith(name)).map((key) => key.slice(name.length)),
  });
  Object.defineProperty(window, "localStorage", { value });
}`;
}

/**
 * For a page in a sandboxed frame. It starts with the given entries, and tells its parent about each change and about
 * unsaved input.
 */
export function framedStorageScript(storageToken: string, entries: readonly (readonly [string, string])[]): string {
  return `{
  const storageOf = ${STORAGE}, kept = new Map(${JSON.stringify(entries)});
  const tell = (change) => parent.postMessage({ storageToken: ${JSON.stringify(storageToken)}, ...change }, "*");
  const settle = (${HALF_FILLED})(tell);
  const localStorage = storageOf({
    get: (key) => kept.get(key),
    set: (key, value) => (kept.set(key, value), tell({ key, value }), settle()),
    delete: (key) => kept.delete(key) && (tell({ key }), settle()),
    keys: () => kept.keys(),
  });
  Object.defineProperty(window, "localStorage", { value: localStorage });
  Object.defineProperty(window, "sessionStorage", { value: storageOf(new Map()) });
}`;
}
