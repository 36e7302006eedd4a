import type { ModelConfig } from "../../../../shared/conversation/index.ts";

type Row = Pick<ModelConfig, "name" | "accountRef" | "serviceType">;

/** The names that two accounts of one kind of service hold. */
export function findDuplicateModelNames(rows: readonly Row[]): Set<string> {
  const isNamesake = (a: Row, b: Row) =>
    a.name === b.name && a.serviceType === b.serviceType && a.accountRef !== b.accountRef;
  return new Set(rows.filter((row) => rows.some((other) => isNamesake(row, other))).map(({ name }) => name));
}
