/** The ops that agents can use, and the answers to unknown names. */
import { isRecord } from "../../../shared/index.ts";
import { isOpName, OP_DOCS, type OpDoc, type OpRecord } from "../../ops/index.ts";

const ELEMENT_ALIASES = [
  "addText",
  "addTextBox",
  "addShape",
  "addRect",
  "addRectangle",
  "addLine",
  "addBox",
  "insertShape",
  "insertTextBox",
];

/** Op names that agents often invent, with the op to use instead. */
const CREATE_ALIASES = new Map([
  ...ELEMENT_ALIASES.map((name) => [name, "addElement"] as const),
  ["addImage", "addPicture (prepare assetId with register_asset)"],
]);

const COMPOSED_STRUCTURAL_OPS = ["addBlankSlide", "addSlideWithLayout", "deleteSlide", "duplicateSlide", "moveSlide"];

/** The ops that agents can use, in the catalogue's order. */
export const OFFERED_OPS: ReadonlyMap<string, OpDoc> = new Map(
  Object.entries(OP_DOCS).filter(([, doc]) => doc.aiCallable !== false && !doc.pending),
);

export function isDeckOp(name: string): boolean {
  return isOpName(name) && OP_DOCS[name].group === "deck";
}

export function unavailableOpMessage(name: string): string {
  const alias = CREATE_ALIASES.get(name);
  const offered = [...OFFERED_OPS];
  const lines = [...new Set(offered.map(([, { group }]) => group))].map((group) => {
    const names = offered.filter(([, doc]) => doc.group === group).map(([op]) => op);
    return `${group}: ${names.join(", ")}`;
  });
  return `op "${name}" does not exist.${alias ? ` Use ${alias} instead.` : ""} describe_ops takes operation names, not field names. The complete vocabulary follows, so do not call get_op_vocabulary — this is its whole output:\n${lines.join("\n")}`;
}

/** Checks whether these ops can fill a new page. Returns the first reason if they can't. */
export function validateComposedOps(ops: readonly OpRecord[], tool: string): string | undefined {
  for (const [index, { op, target }] of ops.entries()) {
    const at = `ops[${index}]`;
    if (!OFFERED_OPS.has(op)) return `${at}: ${unavailableOpMessage(op)}`;
    if (COMPOSED_STRUCTURAL_OPS.includes(op) || isDeckOp(op))
      return `${at} uses "${op}" outside ${tool}'s new-page scope.`;
    if (isRecord(target) && "part" in target) {
      return `${at} targets a master/layout part; ${tool} only accepts operations for its new page.`;
    }
  }
  return undefined;
}
