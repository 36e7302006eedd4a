/** Handles functions that throw, as some do for unexpected arguments. */
import {
  AstTreeBuilder,
  ErrorType,
  ErrorValueObject,
  type FunctionVariantType,
  Interpreter,
  LexerNode,
  LexerTreeBuilder,
} from "@univerjs/engine-formula";

/** A function or operator in a formula. Its arguments are also parts. */
interface FormulaPart {
  setValue(value: FunctionVariantType): void;
}

type Compute<Result> = (this: Interpreter, part: FormulaPart, columns?: number, rows?: number) => Result;

const contained = new WeakSet<object>();

/**
 * Gives formulas whose functions throw an error value. In the engine, the exception would end the whole calculation.
 */
export function containFailures(): void {
  const { prototype } = Interpreter;
  if (contained.has(prototype)) return;
  contained.add(prototype);
  const compute: Compute<unknown> = Reflect.get(prototype, "_execute");
  const computeAsync: Compute<Promise<unknown>> = Reflect.get(prototype, "_executeAsync");
  const fail = (part: FormulaPart) => part.setValue(ErrorValueObject.create(ErrorType.VALUE));
  const contain: Compute<unknown> = function (part, columns, rows) {
    try {
      return compute.call(this, part, columns, rows);
    } catch {
      return fail(part);
    }
  };
  const containAsync: Compute<Promise<unknown>> = async function (part, columns, rows) {
    try {
      return await computeAsync.call(this, part, columns, rows);
    } catch {
      return fail(part);
    }
  };
  Reflect.set(prototype, "_execute", contain);
  Reflect.set(prototype, "_executeAsync", containAsync);
  const { parse } = AstTreeBuilder.prototype;
  // Some throw while the formula is parsed, such as a LAMBDA with an invalid parameter name.
  AstTreeBuilder.prototype.parse = function (formula) {
    try {
      return parse.call(this, formula);
    } catch {
      const failed = new LexerTreeBuilder().treeBuilder(`=${ErrorType.VALUE}`);
      return failed instanceof LexerNode ? parse.call(this, failed) : undefined;
    }
  };
}
