/** The texts of the arguments of a call. The text begins after its opening bracket. */
export function argumentsIn(rest: string): string[] {
  const found = [""];
  let depth = 0;
  for (const [part] of rest.matchAll(/"(?:[^"]|"")*"|'(?:[^']|'')*'|[\s\S]/g)) {
    if ("({".includes(part)) depth++;
    if (")}".includes(part) && depth-- === 0) break;
    if (part === "," && depth === 0) found.push("");
    else found[found.length - 1] += part;
  }
  return found;
}
