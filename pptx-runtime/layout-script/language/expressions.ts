/** Evaluates the expressions in a script's syntax tree. */
import type {
  AnyNode,
  AssignmentExpression,
  CallExpression,
  Literal,
  LogicalExpression,
  MemberExpression,
  ObjectExpression,
  Property,
  UpdateExpression,
} from "acorn";
import { readMember, writeMember } from "../library/members.ts";
import { COLLECTION_WORK } from "./budget.ts";
import { toNumber, toText } from "./conversions.ts";
import { applyBinary, applyUnary } from "./operators.ts";
import type { Run } from "./run.ts";
import type { Scope } from "./scope.ts";
import { call, isScriptRecord, newRecord, RegexValue, type Value } from "./values.ts";

/** The result of an optional chain that ended at a `?.`. */
const CUT_SHORT = Symbol("cut short");

export function evaluate(node: AnyNode, scope: Scope, run: Run): Value {
  const value = evaluateLink(node, scope, run);
  return value === CUT_SHORT ? undefined : value;
}

export function assign(target: AnyNode, value: Value, scope: Scope, run: Run): Value {
  if (target.type === "Identifier") scope.assign(target.name, value);
  else if (target.type !== "MemberExpression") throw new Error("Invalid assignment target");
  else writeMember(evaluate(target.object, scope, run), keyOf(target, scope, run), value, run.budget);
  return value;
}

function evaluateLink(node: AnyNode, scope: Scope, run: Run): Value | typeof CUT_SHORT {
  const { budget } = run;
  const valueOfNode = (inner: AnyNode) => evaluate(inner, scope, run);
  budget.step(node.loc?.start.line);
  switch (node.type) {
    case "Literal":
      return literal(node);
    case "Identifier":
      return scope.read(node.name);
    case "TemplateLiteral":
      return node.quasis.reduce((text, { value }, index) => {
        const embedded = node.expressions[index];
        return text + toText(value.cooked, budget) + (embedded ? toText(valueOfNode(embedded), budget) : "");
      }, "");
    case "ArrayExpression":
      return list(node.elements, "Array spread requires an array", scope, run);
    case "ObjectExpression":
      return record(node, scope, run);
    case "ArrowFunctionExpression":
    case "FunctionExpression":
      return run.closure(node, scope, run);
    case "UnaryExpression": {
      const { operator, argument } = node;
      if (operator === "typeof" && argument.type === "Identifier" && !scope.has(argument.name)) return "undefined";
      return applyUnary(operator, valueOfNode(argument), budget);
    }
    case "BinaryExpression":
      return applyBinary(node.operator, valueOfNode(node.left), valueOfNode(node.right), budget);
    case "LogicalExpression":
      return logical(node, scope, run);
    case "ConditionalExpression":
      return valueOfNode(valueOfNode(node.test) ? node.consequent : node.alternate);
    case "SequenceExpression":
      return node.expressions.map(valueOfNode).at(-1);
    case "AssignmentExpression":
      return assignment(node, scope, run);
    case "UpdateExpression":
      return update(node, scope, run);
    case "ChainExpression":
      return valueOfNode(node.expression);
    case "MemberExpression":
    case "CallExpression":
      return link(node, scope, run);
    default:
      throw new Error(`Expression type "${node.type}" is not supported in layout scripts`);
  }
}

function link(node: MemberExpression | CallExpression, scope: Scope, run: Run): Value | typeof CUT_SHORT {
  const base = evaluateLink(node.type === "MemberExpression" ? node.object : node.callee, scope, run);
  if (base === CUT_SHORT || (node.optional && (base === null || base === undefined))) return CUT_SHORT;
  if (node.type === "MemberExpression") return readMember(base, keyOf(node, scope, run), run.budget);
  return call(base, list(node.arguments, "Call spread requires an array", scope, run), run.budget);
}

function literal({ value, regex }: Literal): Value {
  if (regex) return new RegexValue(regex.pattern, regex.flags);
  if (typeof value === "bigint" || value instanceof RegExp)
    throw new Error("BigInt literals are not supported in layout scripts");
  return value;
}

function list(items: readonly (AnyNode | null)[], spreadFailure: string, scope: Scope, run: Run): Value[] {
  run.budget.spendOnItems(items.length);
  const values: Value[] = [];
  for (const item of items) {
    if (item?.type !== "SpreadElement") {
      values.push(item ? evaluate(item, scope, run) : undefined);
      continue;
    }
    const spread = evaluate(item.argument, scope, run);
    if (!Array.isArray(spread)) throw new Error(spreadFailure);
    run.budget.spendOnItems(spread.length);
    for (const value of spread) values.push(value);
  }
  return values;
}

function record({ properties }: ObjectExpression, scope: Scope, run: Run): Value {
  const made = newRecord();
  for (const property of properties) {
    if (property.type === "SpreadElement") {
      const spread = evaluate(property.argument, scope, run);
      if (!isScriptRecord(spread)) throw new Error("Object spread requires a plain data object");
      run.budget.spend(Object.keys(spread).length * COLLECTION_WORK);
      Object.assign(made, spread);
    } else if (property.method || property.kind !== "init") {
      throw new Error("Only data properties are supported in object literals");
    } else {
      made[keyOf(property, scope, run)] = evaluate(property.value, scope, run);
    }
  }
  return made;
}

function keyOf(holder: MemberExpression | Property, scope: Scope, run: Run): string {
  const node = holder.type === "Property" ? holder.key : holder.property;
  if (!holder.computed && node.type === "Identifier") return node.name;
  if (!holder.computed && node.type === "Literal") return String(node.value);
  const key = evaluate(node, scope, run);
  if (typeof key === "string" || typeof key === "number") return toText(key, run.budget);
  throw new Error("Computed property names must resolve to a string or number");
}

function logical({ operator, left, right }: LogicalExpression, scope: Scope, run: Run): Value {
  const first = evaluate(left, scope, run);
  if (operator === "&&") return first && evaluate(right, scope, run);
  return operator === "||" ? first || evaluate(right, scope, run) : (first ?? evaluate(right, scope, run));
}

function assignment({ operator, left, right }: AssignmentExpression, scope: Scope, run: Run): Value {
  const value =
    operator === "="
      ? evaluate(right, scope, run)
      : applyBinary(operator.slice(0, -1), evaluate(left, scope, run), evaluate(right, scope, run), run.budget);
  return assign(left, value, scope, run);
}

function update({ operator, argument, prefix }: UpdateExpression, scope: Scope, run: Run): Value {
  const before = toNumber(evaluate(argument, scope, run), run.budget);
  const after = assign(argument, before + (operator === "++" ? 1 : -1), scope, run);
  return prefix ? after : before;
}
