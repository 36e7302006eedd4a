import { areaAddress, parseArea } from "../../../shared/workbook/index.ts";

interface NamedReference {
  readonly name: string;
  /** With or without a leading "=". */
  readonly ref: string;
}

interface ResolvedReference {
  /** The name of the sheet that it says, if it does. */
  readonly sheet?: string;
  /** Without "$". */
  readonly address: string;
}

const QUALIFIED = /^(?:'((?:[^']|'')+)'|([^'!]+))!(.+)$/;

/** A cell, a range, whole columns ("B:C", or "B") or rows ("2:4"), on another sheet too, or one of the names. */
export function resolveReference(
  text: string,
  names: readonly NamedReference[],
  depth = 0,
): ResolvedReference | undefined {
  const wanted = text.trim().replace(/^=/, "").replaceAll("：", ":");
  const [, quoted, plain, rest = wanted] = QUALIFIED.exec(wanted) ?? [];
  const sheet = quoted?.replaceAll("''", "'") ?? plain;
  const area = parseArea(rest) ?? parseArea(/^\$?[A-Z]{1,3}$/i.test(rest) ? `${rest}:${rest}` : undefined);
  if (area) return { ...(sheet !== undefined && { sheet }), address: areaAddress(area) };
  if (sheet !== undefined || depth > 0) return undefined;
  const named = names.find(({ name }) => name.toLowerCase() === wanted.toLowerCase());
  return named && resolveReference(named.ref, names, depth + 1);
}
