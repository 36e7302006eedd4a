import type { FunctionNodeFactory, OperatorNodeFactory } from "@univerjs/engine-formula";

type Factory = Pick<typeof FunctionNodeFactory | typeof OperatorNodeFactory, "prototype">;
export type FormulaNode = ReturnType<OperatorNodeFactory["create"]>;

const patched = new WeakSet<object>();

/**
 * Changes how one kind of part of a formula computes: its functions, or its operators. The engine keeps the classes of
 * these to itself, and only shows what makes them.
 */
export function mendNodes(
  { prototype }: Factory,
  kind: number,
  compute: (node: FormulaNode, own: () => void) => void,
): void {
  if (patched.has(prototype)) return;
  patched.add(prototype);
  const create = prototype.create;
  prototype.create = function (this: never, token: string) {
    const node = create.call(this, token);
    const own: FormulaNode = Object.getPrototypeOf(node);
    // A function that doesn't exist becomes a part of another kind.
    if (node.nodeType !== kind || patched.has(own)) return node;
    patched.add(own);
    const { execute } = own;
    own.execute = function () {
      compute(this, () => execute.call(this));
    };
    return node;
  };
}
