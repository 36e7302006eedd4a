import { compact, isRecord } from "../../../shared/index.ts";
import { opExample } from "../catalogue/listings.ts";
import { GuidedError } from "../guided-error.ts";
import { nearestKey } from "./op-keys.ts";

/** The maximum length of the JSON that a rejection quotes, in characters. */
const RECEIVED_LENGTH = 100;

/**
 * A value within an op, and its path. If it doesn't meet an expectation, an error is thrown. Its message is a JSON
 * record of the path, the expected and the received value, and a working example of the op.
 */
export class Probe {
  constructor(
    private readonly opName: string,
    private readonly path: string,
    readonly value: unknown,
  ) {}

  /** The field of a record. Undefined in any other value. */
  at(key: string): Probe {
    return new Probe(this.opName, `${this.path}.${key}`, isRecord(this.value) ? this.value[key] : undefined);
  }

  /** The probe of an optional field, if it is there. */
  optional(key: string): Probe | undefined {
    const field = this.at(key);
    return field.value === undefined ? undefined : field;
  }

  expect(holds: (value: unknown) => boolean, expected: string): this {
    return holds(this.value) ? this : this.reject(expected);
  }

  record(expected: string): this {
    return this.expect(isRecord, expected);
  }

  finite(expected: string): this {
    return this.expect(Number.isFinite, expected);
  }

  boolean(): this {
    return this.expect((value) => typeof value === "boolean", "boolean");
  }

  text(expected: string): this {
    return this.expect((value) => typeof value === "string", expected);
  }

  /** The items of a list, which must number `count` when that is given. */
  items(expected: string, count?: unknown): Probe[] {
    if (!Array.isArray(this.value) || (count !== undefined && this.value.length !== count)) this.reject(expected);
    return Array.from(this.value, (item, i) => new Probe(this.opName, `${this.path}[${i}]`, item));
  }

  keys(allowed: readonly string[]): this {
    const unknownKeys = Object.keys(isRecord(this.value) ? this.value : {}).filter((key) => !allowed.includes(key));
    const [first] = unknownKeys;
    if (first === undefined) return this;
    const suggestions = unknownKeys.map((key) => [key, nearestKey(key, allowed)]).filter(([, nearest]) => nearest);
    const didYouMean = suggestions.length > 0 ? Object.fromEntries(suggestions) : undefined;
    // The value itself is left out, so that the same mistake in many ops gives the same message.
    const details = compact({ unknownKeys, didYouMean });
    throw this.at(first).#rejection(`one of ${allowed.join(", ")}`, `unknown key "${first}"`, details);
  }

  reject(expected: string, received = this.value): never {
    throw this.#rejection(expected, describe(received));
  }

  #rejection(expected: string, received: string, details?: object): GuidedError {
    return new GuidedError(
      JSON.stringify({ path: this.path, expected, received, example: opExample(this.opName), ...details }),
    );
  }
}

function describe(value: unknown): string {
  if (value === undefined) return "undefined";
  const kind = value === null ? "null" : Array.isArray(value) ? "array" : typeof value;
  return `${kind}: ${String(JSON.stringify(value)).slice(0, RECEIVED_LENGTH)}`;
}
