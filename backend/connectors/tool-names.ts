/**
 * The names with which models call the tools of connectors. They must be unique, and providers only allow certain
 * characters.
 */
import type { StoredConnector } from "./records.ts";

const MAX_LENGTH = 64;
const MAX_PREFIX_LENGTH = 24;

function plain(name: string): string {
  return name.replace(/[^\w-]+/g, "_").replace(/^_+|_+$/g, "");
}

type Named = Pick<StoredConnector, "id" | "name">;

/**
 * A word for a connector's name. It is followed by two underscores and the tool's name. Some providers require a letter
 * at the beginning.
 */
function wordOf({ name }: Named): string {
  const word = plain(name)
    .toLowerCase()
    .replace(/_+/g, "_")
    .replace(/^(?=[\d-])/, "the_");
  return plain(word.slice(0, MAX_PREFIX_LENGTH));
}

/** The prefix for a connector's tools. This is its own name, unless another connector has a similar one. */
export function prefixOf(connector: Named, all: readonly Named[]): string {
  const word = wordOf(connector);
  const isAlone = word !== "" && all.every((other) => other.id === connector.id || wordOf(other) !== word);
  return isAlone ? word : `${word || "connector"}_${connector.id.slice(0, 4)}`;
}

/** The names for models, in the order of `tools`. */
export function namesOf(prefix: string, tools: readonly { readonly name: string }[]): string[] {
  const taken = new Set<string>();
  return tools.map(({ name }) => {
    const whole = `${prefix}__${plain(name) || "tool"}`;
    let unique = whole.slice(0, MAX_LENGTH);
    for (let number = 2; taken.has(unique); number++) {
      const ending = `_${number}`;
      unique = whole.slice(0, MAX_LENGTH - ending.length) + ending;
    }
    taken.add(unique);
    return unique;
  });
}
