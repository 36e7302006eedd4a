/** Runs the statements in a script's syntax tree. */
import type {
  AnyNode,
  ForOfStatement,
  ForStatement,
  Function as FunctionNode,
  VariableDeclaration,
  WhileStatement,
} from "acorn";
import { displayText } from "./data.ts";
import { assign, evaluate } from "./expressions.ts";
import type { Run } from "./run.ts";
import { Scope } from "./scope.ts";
import { ScriptFunction, type Value } from "./values.ts";

/** How a statement has ended, if it wasn't at its regular end. */
type Jump = "break" | "continue" | { readonly returned: Value };

/** Runs a program or the body of a function, and returns its result. */
export function resultOf(body: AnyNode, scope: Scope, run: Run): Value {
  const jump = execute(body, scope, run);
  return typeof jump === "object" ? jump.returned : undefined;
}

export function closure({ params, body }: FunctionNode, outer: Scope, run: Run): ScriptFunction {
  return new ScriptFunction((args, budget) =>
    budget.nested(() => {
      const scope = new Scope(outer);
      budget.spendOnItems(params.length);
      for (const [index, param] of params.entries()) {
        if (param.type !== "Identifier") throw new Error("Function parameters must be simple identifiers");
        scope.declare(param.name, args[index]);
      }
      return body.type === "BlockStatement" ? resultOf(body, scope, run) : evaluate(body, scope, run);
    }),
  );
}

function execute(node: AnyNode, scope: Scope, run: Run): Jump | undefined {
  run.budget.step(node.loc?.start.line);
  switch (node.type) {
    case "Program":
      return executeAll(node.body, scope, run);
    case "BlockStatement":
      return executeAll(node.body, new Scope(scope), run);
    case "EmptyStatement":
      return undefined;
    case "ExpressionStatement":
      evaluate(node.expression, scope, run);
      return undefined;
    case "VariableDeclaration":
      declare(node, scope, run);
      return undefined;
    case "FunctionDeclaration":
      if (node.id) scope.declare(node.id.name, closure(node, scope, run));
      return undefined;
    case "IfStatement": {
      const branch = evaluate(node.test, scope, run) ? node.consequent : node.alternate;
      return branch ? execute(branch, scope, run) : undefined;
    }
    case "WhileStatement":
      return loop(node.body, whilePasses(node, scope, run), run);
    case "ForStatement":
      return loop(node.body, forPasses(node, new Scope(scope), run), run);
    case "ForOfStatement":
      return loop(node.body, forOfPasses(node, scope, run), run);
    case "BreakStatement":
      return "break";
    case "ContinueStatement":
      return "continue";
    case "ReturnStatement":
      return { returned: node.argument ? evaluate(node.argument, scope, run) : undefined };
    case "ThrowStatement":
      throw new Error(displayText(evaluate(node.argument, scope, run), run.budget));
    default:
      throw new Error(`Statement type "${node.type}" is not supported in layout scripts`);
  }
}

function executeAll(statements: readonly AnyNode[], scope: Scope, run: Run): Jump | undefined {
  for (const statement of statements) {
    const jump = execute(statement, scope, run);
    if (jump) return jump;
  }
  return undefined;
}

function declare({ declarations }: VariableDeclaration, scope: Scope, run: Run): void {
  run.budget.spendOnItems(declarations.length);
  for (const { id, init } of declarations) {
    const value = init ? evaluate(init, scope, run) : undefined;
    if (id.type === "Identifier") {
      scope.declare(id.name, value);
      continue;
    }
    if (id.type !== "ArrayPattern")
      throw new Error("Variable declarations must use identifiers or flat array destructuring");
    if (!Array.isArray(value)) throw new Error("Array destructuring requires an array");
    run.budget.spendOnItems(id.elements.length);
    for (const [index, element] of id.elements.entries()) {
      if (element?.type === "Identifier") scope.declare(element.name, value[index]);
      else if (element) throw new Error("Nested or rest destructuring is not supported");
    }
  }
}

/** Runs a loop. `passes` yields the scope for each pass, and does the work of its kind of loop in between. */
function loop(body: AnyNode, passes: Iterable<Scope>, run: Run): Jump | undefined {
  for (const scope of passes) {
    const jump = execute(body, scope, run);
    if (jump === "break") break;
    if (typeof jump === "object") return jump;
  }
  return undefined;
}

function* whilePasses({ test }: WhileStatement, scope: Scope, run: Run): Generator<Scope> {
  while (evaluate(test, scope, run)) yield scope;
}

function* forPasses({ init, test, update }: ForStatement, scope: Scope, run: Run): Generator<Scope> {
  if (init?.type === "VariableDeclaration") declare(init, scope, run);
  else if (init) evaluate(init, scope, run);
  while (!test || evaluate(test, scope, run)) {
    yield scope;
    if (update) evaluate(update, scope, run);
  }
}

function* forOfPasses({ left, right }: ForOfStatement, outer: Scope, run: Run): Generator<Scope> {
  const items = evaluate(right, outer, run);
  if (typeof items !== "string" && !Array.isArray(items)) throw new Error("for...of requires an array or string");
  for (const item of items) {
    const scope = new Scope(outer);
    if (left.type === "VariableDeclaration") scope.declare(loopVariable(left), item);
    else assign(left, item, scope, run);
    yield scope;
  }
}

function loopVariable({ declarations: [first] }: VariableDeclaration): string {
  if (first?.id.type !== "Identifier") throw new Error("for...of variables must be simple identifiers");
  return first.id.name;
}
