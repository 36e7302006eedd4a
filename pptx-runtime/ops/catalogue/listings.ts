/** The catalogue as agents get to read it. */
import { GROUP_ORDER, type OpDoc } from "./op-doc.ts";
import { isOpName, OP_DOCS, OP_NAMES, type OpName } from "./op-docs.ts";

const CALLABLE_OPS = OP_NAMES.filter((name) => OP_DOCS[name].aiCallable !== false);
const OFFERED_OPS = CALLABLE_OPS.filter((name) => !OP_DOCS[name].pending);

/** Moves each op that `moves` names to the place before another one. */
function reordered(names: readonly OpName[], moves: Partial<Record<OpName, OpName>>): OpName[] {
  return names
    .filter((name) => !moves[name])
    .flatMap((name) => [...names.filter((moved) => moves[moved] === name), name]);
}

/** The ops that a public transaction admits. */
export const CANONICAL_APPLY_TXN_OP_NAMES: readonly OpName[] = reordered(CALLABLE_OPS, {
  setCustomGeometry: "setShapeAdjust",
  setSlideLayout: "moveSlide",
});

/** The ops in the order in which the error for an unknown name lists them. */
export const SUPPORTED_OPS: readonly OpName[] = reordered(OFFERED_OPS, {
  setText: "setTransform",
  setFont: "setTransform",
  setParagraphFormat: "setTransform",
  setCustomGeometry: "setShapeGeometry",
  setChartText: "setChart",
  setSlideSize: "setBackground",
  findReplace: "setNotes",
  setSections: "setNotes",
  addSection: "setNotes",
  renameSection: "setNotes",
  removeSection: "setNotes",
  moveSection: "setNotes",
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
  const lines = GROUP_ORDER.map(
    (group) => `- ${group}: ${OFFERED_OPS.filter((name) => OP_DOCS[name].group === group).join(", ")}`,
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
