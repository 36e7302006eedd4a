/** The catalogue as agents get to read it. */
import { isOpName, type OpName } from "../op-names.ts";
import { GROUP_ORDER, type OpDoc } from "./op-doc.ts";
import { OP_DOCS } from "./op-docs.ts";

const CALLABLE_OPS = Object.keys(OP_DOCS)
  .filter(isOpName)
  .filter((name) => OP_DOCS[name].aiCallable !== false);

/** The ops that a public transaction admits, in the order of its wire schema. */
export const CANONICAL_APPLY_TXN_OP_NAMES: readonly OpName[] = CALLABLE_OPS.flatMap((name): OpName[] => {
  if (name === "setShapeGeometry") return [name, "setCustomGeometry"];
  if (name === "moveSlide") return ["setSlideLayout", name];
  return name === "setCustomGeometry" || name === "setSlideLayout" ? [] : [name];
});

function opDoc(name: string): OpDoc | undefined {
  return isOpName(name) ? OP_DOCS[name] : undefined;
}

/** The advice on an op's use, which is added to each of its failures. */
export function opUsage(name: string): string | undefined {
  const doc = opDoc(name);
  return doc && !doc.pending ? `Usage: ${name} ${doc.sig}` : undefined;
}

/** The names that agents may send, a line for each group. */
export function opVocabulary(): string {
  const offered = CALLABLE_OPS.filter((name) => !OP_DOCS[name].pending);
  const lines = GROUP_ORDER.map(
    (group) => `- ${group}: ${offered.filter((name) => OP_DOCS[name].group === group).join(", ")}`,
  );
  return lines.join("\n");
}

/** The catalogue's example as a whole op. */
export function opExample(name: string): Record<string, unknown> {
  const doc = opDoc(name);
  if (!doc) return { op: name };
  const target = doc.group === "insert" || doc.group === "slide" ? { slide: 0 } : { slide: 0, el: "<elementId>" };
  return { op: name, target, ...doc.example };
}
