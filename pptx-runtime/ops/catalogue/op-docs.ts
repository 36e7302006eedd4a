import { ELEMENT_DOCS } from "./element-docs.ts";
import { INSERT_DOCS } from "./insert-docs.ts";
import type { OpDoc } from "./op-doc.ts";
import { STRUCTURE_DOCS } from "./structure-docs.ts";

const DOCS = { ...ELEMENT_DOCS, ...INSERT_DOCS, ...STRUCTURE_DOCS };

type Docs = typeof DOCS;

export type OpName = keyof Docs;

/** The ops that pages and agents can use. */
export type PublicOpName = { [Name in OpName]: Docs[Name] extends { fields: object } ? Name : never }[OpName];

/** The fields of each public op. */
export type OpFields = { [Name in PublicOpName]: Docs[Name]["fields"] };

/** The ops whose description has no example. */
export type OpWithoutExample = { [Name in OpName]: Docs[Name] extends { example: object } ? never : Name }[OpName];

/** The catalogue: an entry for every op, in the order that all listings follow. */
export const OP_DOCS: Readonly<Record<OpName, OpDoc>> = DOCS;

export function isOpName(name: string): name is OpName {
  return Object.hasOwn(DOCS, name);
}

export const OP_NAMES: readonly OpName[] = Object.keys(DOCS).filter(isOpName);
