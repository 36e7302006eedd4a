/** Checks the arguments of calls, and describes what is wrong with them. */
import type { z } from "zod";
import {
  parseSlidesWireRequest,
  SLIDES_WIRE_SCHEMA_V1,
  type SlidesArgs,
  type SlidesMethod,
} from "../contract/index.ts";
import { invalidArgument, invalidField, labelOf } from "./errors.ts";

const EXPECTED: Readonly<Record<string, string>> = {
  object: "must be an object",
  string: "must be a string",
  number: "must be a finite number",
  array: "must be an array",
};

export function checkedArguments<Method extends SlidesMethod>(method: Method, args: unknown): SlidesArgs<Method> {
  const checked = parseSlidesWireRequest(method, args);
  if (checked) return checked;
  const [issue] = SLIDES_WIRE_SCHEMA_V1[method].request.safeParse(args).error?.issues ?? [];
  const [position, field] = issue?.path ?? [];
  if (!issue || position === undefined) throw invalidArgument(method, `${labelOf(method)} arguments are invalid`);
  if (field === undefined) {
    const problem = isAboutAnIndex(issue) ? "must be a non-negative integer" : problemOf(issue);
    throw invalidArgument(method, `${labelOf(method)} argument ${String(position)} ${problem}`);
  }
  throw invalidField(method, String(field), issue.path.length === 2 ? problemOf(issue) : "is invalid");
}

function problemOf(issue: z.core.$ZodIssue): string {
  return (issue.code === "invalid_type" && EXPECTED[issue.expected]) || "is invalid";
}

function isAboutAnIndex(issue: z.core.$ZodIssue): boolean {
  if (issue.code === "invalid_type") return issue.expected === "int";
  return issue.code === "too_small" && issue.origin === "number" && issue.minimum === 0;
}

/** Decodes standard Base64, with or without padding. The decoder itself would ignore invalid characters. */
export function decodeBase64(method: SlidesMethod, text: string): Uint8Array {
  const digits = text.slice(0, text.endsWith("==") ? -2 : text.endsWith("=") ? -1 : undefined);
  if (text === "" || text.length % 4 === 1 || /[^A-Za-z0-9+/]/.test(digits)) {
    throw invalidField(method, "base64", "must be valid base64");
  }
  const bytes = Buffer.from(digits, "base64");
  if (bytes.length === 0) throw invalidField(method, "base64", "must not be empty");
  return bytes;
}
