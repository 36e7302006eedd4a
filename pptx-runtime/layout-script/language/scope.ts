import type { Value } from "./values.ts";

/** Names and their values. `var`, `let` and `const` are the same here, and declarations aren't hoisted. */
export class Scope {
  readonly #values = new Map<string, Value>();

  constructor(readonly parent?: Scope) {}

  declare(name: string, value: Value): void {
    if (this.#values.has(name)) throw new Error(`Identifier "${name}" has already been declared`);
    this.#values.set(name, value);
  }

  has(name: string): boolean {
    return this.#holderOf(name) !== undefined;
  }

  read(name: string): Value {
    const holder = this.#holderOf(name);
    if (!holder) throw new Error(`Unknown identifier "${name}". Only the documented layout-script API is available.`);
    return holder.get(name);
  }

  assign(name: string, value: Value): void {
    const holder = this.#holderOf(name);
    if (!holder) throw new Error(`Cannot assign to unknown identifier "${name}"`);
    holder.set(name, value);
  }

  #holderOf(name: string): Map<string, Value> | undefined {
    if (this.#values.has(name)) return this.#values;
    return this.parent ? this.parent.#holderOf(name) : undefined;
  }
}
