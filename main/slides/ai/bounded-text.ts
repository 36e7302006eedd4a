/** Checks the type and the length of a text. `label` names the field in the error. */
export function boundedText(value: unknown, label: string, maxLength: number, { allowEmpty = false } = {}): string {
  if (typeof value === "string" && value.length <= maxLength && (allowEmpty || value !== "")) return value;
  throw new TypeError(`${label} must be a ${allowEmpty ? "" : "non-empty "}string of at most ${maxLength} characters`);
}
