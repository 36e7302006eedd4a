/** Removes the `undefined` fields of a record. */
export function compact<T extends object>(record: T): T {
  const result: Partial<T> = {};
  for (const key in record) {
    if (record[key] !== undefined) result[key] = record[key];
  }
  return result as T;
}

/** Like `compact`, but undefined for an empty record. */
export function unlessEmpty<T extends object>(record: T): T | undefined {
  const present = compact(record);
  return Object.keys(present).length > 0 ? present : undefined;
}

/** Whether a value is an object other than null and arrays. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** Whether a value is a plain object, and not an instance of a class such as a map or a byte array. */
export function isPlainRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

export function mapValues<From, To>(
  record: Readonly<Record<string, From>>,
  convert: (value: From, key: string) => To,
): Record<string, To> {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, convert(value, key)]));
}

/** Whether two values have the same JSON, and so also their fields in the same order. */
export function isSameJson(one: unknown, other: unknown): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other);
}

/** Copies a tree of lists and plain records. Unlike `structuredClone` it shares texts and bytes, and is far faster. */
export function deepCopy<T>(value: T): T;
export function deepCopy(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(deepCopy);
  if (!isPlainRecord(value)) return value;
  const copy = { ...value };
  for (const key in copy) {
    const field = copy[key];
    if (typeof field === "object") copy[key] = deepCopy(field);
  }
  return copy;
}
