import type { FunctionNodeFactory, OperatorNodeFactory } from "@univerjs/engine-formula";

type Factory = Pick<typeof FunctionNodeFactory | typeof OperatorNodeFactory, "prototype">;
export type FormulaNode = ReturnType<OperatorNodeFactory["create"]>;
/** What the engine calls the nodes of operators and functions. */
export const [OPERATOR, FUNCTION] = [3, 4];

type Compute = (node: FormulaNode, own: () => void) => void;

/** The changes for the nodes of each factory. */
const changes = new WeakMap<object, Set<Compute>>();
const patched = new WeakSet<object>();

/**
 * Changes how one kind of part of a formula computes: its functions, or its operators. The engine keeps the classes of
 * these to itself, and only shows what makes them. So they are changed when the first of them is made, and each `compute`
 * has to be given before.
 */
export function changeNodes({ prototype }: Factory, kind: number, compute: Compute): void {
  const known = changes.get(prototype);
  if (known) {
    known.add(compute);
    return;
  }
  const computes = new Set([compute]);
  changes.set(prototype, computes);
  const create = prototype.create;
  prototype.create = function (this: never, token: string) {
    const node = create.call(this, token);
    const own: FormulaNode = Object.getPrototypeOf(node);
    // A function that doesn't exist becomes a part of another kind.
    if (node.nodeType !== kind || patched.has(own)) return node;
    patched.add(own);
    for (const compute of computes) {
      const { execute } = own;
      own.execute = function () {
        compute(this, () => execute.call(this));
      };
    }
    return node;
  };
}
