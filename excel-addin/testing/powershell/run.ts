/**
 * Interprets the part of PowerShell that the scripts for Excel use. They are responsible for unsaved work, and have to
 * be tested on systems without PowerShell and Excel.
 */
import type { Node } from "web-tree-sitter";
import {
  CASTS,
  callMember,
  isTrue,
  listOf,
  type Members,
  OPERATORS,
  print,
  readMember,
  textOf,
  valueOfOutput,
  writeMember,
} from "./values.ts";

/** The environment of a script. */
export interface Surroundings {
  /** The static members, by the type's name as it is written in the script. */
  readonly types: Record<string, Members>;
  readonly commands: Record<string, (options: Map<string, unknown>, args: readonly unknown[]) => unknown>;
  readonly env: Record<string, string>;
}

interface Block {
  readonly parameters: readonly string[];
  readonly body: Node | undefined;
}

type Variables = Map<string, unknown>;

/**
 * Ends a loop, a function or the script. If the interpreter doesn't support something, it ends the test. No `catch`
 * handles it.
 */
class Leaving extends Error {
  constructor(
    readonly kind: string,
    readonly value: unknown,
  ) {
    super(`${kind} ${value}`);
  }
}

export interface Outcome {
  readonly output: unknown[];
  readonly exitCode: number;
  /** The errors outside of `try`. Each of them has ended a statement, after which the script has continued. */
  readonly errors: string[];
}

export function runPowerShell(program: Node, surroundings: Surroundings): Outcome {
  const run = new Run(surroundings);
  const output: unknown[] = [];
  let exitCode = 0;
  try {
    run.statements(program, output);
  } catch (end) {
    if (!(end instanceof Leaving) || end.kind !== "exit") throw end;
    exitCode = Number(end.value);
  }
  return { output, exitCode, errors: run.errors };
}

const partsOf = (node: Node | undefined): Node[] =>
  (node?.children ?? []).filter((part) => part !== null).filter(({ type }) => !/^comment$|_sep$|^empty_/.test(type));
const partOf = (node: Node | undefined, type: string) => partsOf(node).find((part) => part.type === type);
const variableName = (node: Node | undefined) => node?.text.slice(1).toLowerCase() ?? "";
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

function known<Entry>(table: Record<string, Entry>, name = ""): Entry {
  const entry = table[name];
  if (!entry) throw new Leaving("unknown:", name);
  return entry;
}

function blockOf(parameters: Node | undefined, body: Node | undefined): Block {
  return {
    parameters: (parameters?.descendantsOfType("script_parameter") ?? []).map((name) =>
      variableName(name ?? undefined),
    ),
    body,
  };
}

class Run {
  readonly errors: string[] = [];
  readonly #functions = new Map<string, Block>();
  /** The scopes, with the innermost last. A function can read the variables of its callers. */
  readonly #scopes: Variables[] = [new Map()];
  #tries = 0;

  constructor(readonly surroundings: Surroundings) {}

  statements(node: Node | undefined, output: unknown[]): void {
    for (const part of partsOf(node)) {
      if (/^(statement_list|script_block_body)$/.test(part.type)) this.statements(part, output);
      else if (part.isNamed && part.type !== "param_block") this.#statement(part, output);
    }
  }

  #statement(node: Node, output: unknown[]): void {
    try {
      known(this.#kinds, node.type)(node, output);
    } catch (error) {
      if (error instanceof Leaving || this.#tries > 0) throw error;
      this.errors.push(messageOf(error));
    }
  }

  readonly #kinds: Record<string, (node: Node, output: unknown[]) => void> = {
    pipeline: (node, output) => this.#pipeline(node, output),
    function_statement: (node) => {
      const parameters = partOf(node, "function_parameter_declaration");
      this.#functions.set(partsOf(node)[1]?.text ?? "", blockOf(parameters, partOf(node, "script_block")));
    },
    if_statement: (node, output) => {
      const others = [partOf(node, "elseif_clauses"), node].flatMap((part) => partsOf(part));
      const clauses = [node, ...others.filter(({ type }) => /^else(if)?_clause$/.test(type))];
      const chosen = clauses.find(
        (clause) => clause.type === "else_clause" || isTrue(this.value(partOf(clause, "pipeline"))),
      );
      this.statements(partOf(chosen, "statement_block"), output);
    },
    foreach_statement: (node, output) => {
      const [, , variable, , list] = partsOf(node);
      const items = listOf(this.value(list)).values();
      this.#loop(node, output, () => {
        const { done, value } = items.next();
        if (!done) this.#write(variable, value);
        return !done;
      });
    },
    while_statement: (node, output) =>
      this.#loop(node, output, () => isTrue(this.value(partOf(node, "while_condition")))),
    for_statement: (node, output) => {
      this.value(partOf(node, "for_initializer"));
      const step = () => this.value(partOf(node, "for_iterator"));
      this.#loop(node, output, () => isTrue(this.value(partOf(node, "for_condition"))), step);
    },
    try_statement: (node, output) => {
      try {
        this.#tries++;
        try {
          this.statements(partOf(node, "statement_block"), output);
        } finally {
          this.#tries--;
        }
      } catch (error) {
        const handler = partOf(partOf(node, "catch_clauses"), "catch_clause");
        if (error instanceof Leaving || !handler) throw error;
        this.#scopes.at(-1)?.set("_", { Exception: { Message: messageOf(error) } });
        this.statements(partOf(handler, "statement_block"), output);
      } finally {
        this.statements(partOf(partOf(node, "finally_clause"), "statement_block"), output);
      }
    },
    flow_control_statement: (node) => {
      const [keyword, operand] = partsOf(node);
      const value = operand && this.value(operand);
      throw keyword?.type === "throw" ? new Error(textOf(value)) : new Leaving(keyword?.type ?? "", value);
    },
  };

  #loop(node: Node, output: unknown[], goesOn: () => boolean, step = () => {}): void {
    for (; goesOn(); step()) {
      try {
        this.statements(partOf(node, "statement_block"), output);
      } catch (leaving) {
        if (!(leaving instanceof Leaving) || !/^(break|continue)$/.test(leaving.kind)) throw leaving;
        if (leaving.kind === "break") return;
      }
    }
  }

  #pipeline(node: Node, output: unknown[]): void {
    const assignment = partOf(node, "assignment_expression");
    if (assignment) {
      const [left, operator, right] = partsOf(assignment);
      const value = this.value(right) ?? null;
      this.#write(left, operator?.text === "+=" ? OPERATORS["+"]?.(this.value(left), value) : value);
      return;
    }
    let passed: unknown[] = [];
    for (const step of partsOf(partOf(node, "pipeline_chain")).filter(({ type }) => type !== "|")) {
      const printed: unknown[] = [];
      if (step.type === "command") this.#command(step, passed, printed);
      else print(this.value(step), printed);
      passed = printed;
    }
    output.push(...passed);
  }

  /** A list stays a list. The output of commands only becomes a list if it has several elements. */
  value(node: Node | undefined): unknown {
    const parts = partsOf(node);
    const [first, second, third] = parts;
    if (!node || parts.length === 0) return this.#literal(node?.text ?? "");
    switch (node.type) {
      case "pipeline":
      case "if_statement": {
        const [only, ...others] = partsOf(first);
        if (first?.type === "pipeline_chain" && others.length === 0 && only?.type !== "command")
          return this.value(only);
        const printed: unknown[] = [];
        this.#kinds[node.type]?.(node, printed);
        return valueOfOutput(printed);
      }
      case "string_literal":
      case "variable":
        return this.#literal(node.text);
      case "type_literal":
        return this.surroundings.types[node.text.slice(1, -1)] ?? null;
      case "array_expression": {
        const printed: unknown[] = [];
        this.statements(node, printed);
        return printed;
      }
      case "parenthesized_expression":
        return this.value(second);
      case "script_block_expression": {
        const block = partOf(node, "script_block");
        return blockOf(partOf(node, "param_block") ?? partOf(block, "param_block"), block);
      }
      case "hash_literal_expression": {
        const entries = partsOf(partOf(node, "hash_literal_body")).map((entry) => partsOf(entry));
        return Object.fromEntries(entries.map(([key, , value]) => [key?.text, this.value(value)]));
      }
      case "cast_expression":
        return known(CASTS, first?.text)(this.value(second));
      case "post_increment_expression":
        this.#write(first, Number(this.value(first)) + 1);
        return undefined;
      case "member_access":
        return readMember(this.value(first), third?.text ?? "");
      case "invokation_expression":
        return callMember(
          this.value(first),
          third?.text ?? "",
          this.#items(partOf(parts.at(-1), "argument_expression_list")),
        );
    }
    if (parts.length === 1) return this.value(first);
    if (first?.type === "-not") return !isTrue(this.value(second));
    if (second?.type === ",") return this.#items(node);
    if (second?.text === "-and") return isTrue(this.value(first)) && isTrue(this.value(third));
    if (second?.text === "-or") return isTrue(this.value(first)) || isTrue(this.value(third));
    if (second?.text === "-as") return this.surroundings.types[textOf(this.value(first))] ?? null;
    return known(OPERATORS, second?.text)(this.value(first), this.value(third));
  }

  #items(list: Node | undefined): unknown[] {
    return partsOf(list)
      .filter(({ type }) => type !== ",")
      .map((item) => this.value(item));
  }

  #literal(text: string): unknown {
    if (/^\d+$/.test(text)) return Number(text);
    if (text.startsWith("@'")) return text.slice(3, -3);
    if (text.startsWith("'")) return text.slice(1, -1);
    if (text.startsWith('"')) return text.slice(1, -1).replace(/\$\w+/g, (name) => textOf(this.#literal(name)));
    if (!text.startsWith("$")) return text;
    const name = text.slice(1).toLowerCase();
    if (name.startsWith("env:")) return this.surroundings.env[text.slice(5)] ?? null;
    const constants = new Map<string, unknown>(Object.entries({ null: null, true: true, false: false }));
    return [constants, ...this.#scopes].findLast((scope) => scope.has(name))?.get(name) ?? null;
  }

  #write(target: Node | undefined, value: unknown): void {
    const member = target?.descendantsOfType("member_access")[0];
    if (!member) this.#scopes.at(-1)?.set(variableName(target), value);
    else writeMember(this.value(partsOf(member)[0]), partsOf(member)[2]?.text ?? "", value);
  }

  #command(node: Node, input: readonly unknown[], output: unknown[]): void {
    const options = new Map<string, unknown>();
    const args: unknown[] = [];
    let option: string | undefined;
    for (const part of partsOf(partOf(node, "command_elements"))) {
      const value = part.type === "command_parameter" || this.value(part);
      if (part.type === "command_parameter") option = part.text.slice(1).toLowerCase();
      if (option) options.set(option, value);
      else args.push(value);
      if (part.type !== "command_parameter") option = undefined;
    }
    const name = partOf(node, "command_name");
    const own = name ? this.#functions.get(name.text) : this.value(partOf(node, "command_name_expr"));
    if (own) this.#invoke(own as Block, args, output);
    else if (name && /^(Where|ForEach)-Object$/.test(name.text)) this.#each(name.text, args[0] as Block, input, output);
    else if (name?.text === "Group-Object") print(groupsOf(input, textOf(options.get("property"))), output);
    else {
      const result = known(this.surroundings.commands, name?.text)(options, args);
      if (Array.isArray(result)) output.push(...result);
      else if (result !== undefined) output.push(result);
    }
  }

  #each(name: string, { body }: Block, input: readonly unknown[], output: unknown[]): void {
    for (const item of input) {
      const printed: unknown[] = [];
      this.#scopes.at(-1)?.set("_", item);
      this.statements(body, printed);
      if (name === "ForEach-Object") output.push(...printed);
      else if (isTrue(valueOfOutput(printed))) output.push(item);
    }
  }

  #invoke({ parameters, body }: Block, args: readonly unknown[], output: unknown[]): void {
    this.#scopes.push(new Map(parameters.map((name, at) => [name, args[at] ?? null])));
    try {
      this.statements(body, output);
    } catch (leaving) {
      if (!(leaving instanceof Leaving) || leaving.kind !== "return") throw leaving;
      print(leaving.value, output);
    } finally {
      this.#scopes.pop();
    }
  }
}

function groupsOf(items: readonly unknown[], property: string): Members[] {
  const keyOf = (item: unknown) => textOf(readMember(item, property));
  const keys = new Set(items.map(keyOf));
  return Array.from(keys, (Name) => ({ Name, Group: items.filter((item) => keyOf(item) === Name) }));
}
