/** `label` names the field in the failure. */
export function boundedText(value: unknown, label: string, maxLength: number, { allowEmpty = false } = {}): string {
  if (typeof value === "string" && value.length <= maxLength && (allowEmpty || value !== "")) return value;
  throw new TypeError(`${label} must be a ${allowEmpty ? "" : "non-empty "}string of at most ${maxLength} characters`);
}
