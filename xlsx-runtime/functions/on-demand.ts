import { type BaseFunction, FunctionService, type IFunctionNames } from "@univerjs/engine-formula";
import { ofEngine, type Replacement } from "./registry.ts";

/**
 * Makes each function when a formula first uses it. Making all of them at once takes longer than computing a small
 * workbook.
 */
export class FunctionsOnDemand extends FunctionService {
  readonly #replacements: ReadonlyMap<IFunctionNames, Replacement>;
  readonly #made = new Map<IFunctionNames, BaseFunction | undefined>();

  constructor(replacements: readonly Replacement[]) {
    super();
    this.#replacements = new Map(replacements.map((one) => [one.name, one]));
  }

  override getExecutor(name: IFunctionNames): BaseFunction | undefined {
    if (!this.#made.has(name)) {
      const own = ofEngine(name);
      this.#made.set(name, this.#replacements.get(name)?.make(own) ?? own);
    }
    return this.#made.get(name);
  }

  override hasExecutor(name: IFunctionNames): boolean {
    return this.getExecutor(name) !== undefined;
  }
}
