/**
 * The rules of PowerShell for values: names and texts ignore upper and lower case, and lists are unrolled in a
 * pipeline.
 */

export type Members = Record<string, unknown>;

export const isList = (value: unknown): value is Iterable<unknown> =>
  typeof value === "object" && value !== null && Symbol.iterator in value;

export const listOf = (value: unknown): unknown[] => (isList(value) ? [...value] : value === null ? [] : [value]);

/** The result of a method without a value. It prints nothing, unlike null. */
export function print(value: unknown, output: unknown[]): void {
  if (isList(value)) output.push(...value);
  else if (value !== undefined) output.push(value);
}

/** Converts the output of a command to a value. */
export const valueOfOutput = (output: unknown[]) => (output.length > 1 ? output : (output[0] ?? null));

export function isTrue(value: unknown): boolean {
  return Array.isArray(value) ? value.length > 1 || isTrue(value[0]) : Boolean(value);
}

export const textOf = (value: unknown): string =>
  isList(value) ? [...value].map(textOf).join(" ") : String(value ?? "");

const areEqual = (left: unknown, right: unknown) => {
  const plain = (value: unknown) => (typeof value === "string" ? value.toLowerCase() : (value?.valueOf() ?? null));
  return plain(left) === plain(right);
};

function isLike(value: unknown, pattern: unknown): boolean {
  const expression = textOf(pattern).replace(/[.+^${}()|[\]\\]/g, "\\$&");
  return new RegExp(`^${expression.replaceAll("*", ".*")}$`, "is").test(textOf(value));
}

const matches = (value: unknown, pattern: unknown) => new RegExp(textOf(pattern), "i").test(textOf(value));
const contains = (list: unknown, item: unknown) => listOf(list).some((own) => areEqual(own, item));

export const OPERATORS: Record<string, (left: unknown, right: unknown) => unknown> = {
  "-eq": areEqual,
  "-ne": (left, right) => !areEqual(left, right),
  "-gt": (left, right) => Number(left) > Number(right),
  "-lt": (left, right) => Number(left) < Number(right),
  "-le": (left, right) => Number(left) <= Number(right),
  "-like": isLike,
  "-notlike": (left, right) => !isLike(left, right),
  "-match": matches,
  "-notmatch": (left, right) => !matches(left, right),
  "-contains": contains,
  "-notcontains": (left, right) => !contains(left, right),
  "-join": (left, right) => listOf(left).map(textOf).join(textOf(right)),
  "-replace"(left, right) {
    const [pattern = "", replacement = ""] = listOf(right).map(textOf);
    return textOf(left).replace(new RegExp(pattern, "gi"), replacement);
  },
  "+": (left, right) => (typeof left === "string" ? left + textOf(right) : Number(left) + Number(right)),
};

export const CASTS: Record<string, (value: unknown) => unknown> = {
  "[void]": () => undefined,
  "[string]": textOf,
  "[int]": Number,
  "[pscustomobject]": (value) => value,
};

const TEXT_METHODS: Record<string, (text: string, ...args: unknown[]) => unknown> = {
  Split: (text, separator) => text.split(textOf(separator)),
  Substring: (text, start, length) => text.slice(Number(start), Number(start) + Number(length)),
};

function ownName(target: object, name: string): string {
  for (let level: object | null = target; level; level = Object.getPrototypeOf(level)) {
    const found = Object.getOwnPropertyNames(level).find((own) => areEqual(own, name));
    if (found) return found;
  }
  return name;
}

/** Returns undefined if reading the property fails. */
export function readMember(target: unknown, name: string): unknown {
  if (isList(target) && name === "Count") return listOf(target).length;
  if (typeof target !== "object" || target === null) return null;
  try {
    return Reflect.get(target, ownName(target, name)) ?? null;
  } catch {
    return null;
  }
}

export function writeMember(target: unknown, name: string, value: unknown): void {
  if (typeof target !== "object" || target === null) throw new Error(`The property ${name} cannot be found`);
  Reflect.set(target, ownName(target, name), value);
}

export function callMember(target: unknown, name: string, args: readonly unknown[]): unknown {
  if (typeof target === "string" && TEXT_METHODS[name]) return TEXT_METHODS[name](target, ...args);
  if (target === null) throw new Error("You cannot call a method on a null-valued expression");
  const method: unknown = Reflect.get(Object(target), ownName(Object(target), name));
  if (typeof method !== "function") throw new Error(`There is no method ${name}`);
  return method.apply(target, args);
}
