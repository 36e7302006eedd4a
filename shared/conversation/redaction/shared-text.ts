/** Texts of a conversation that leave it. */
import {
  CREDENTIAL_FIELD,
  KEY_QUOTED_VALUE_PATTERN,
  KEY_SPACE_VALUE_PATTERN,
  KEY_VALUE_PATTERN,
} from "./credentials.ts";

const MASK = "••••";
const PATTERNS = [KEY_VALUE_PATTERN, KEY_QUOTED_VALUE_PATTERN, KEY_SPACE_VALUE_PATTERN];

/** Quotation marks stay, so that what was data is still that. */
function maskWhole(value: string): string {
  const [first = ""] = value;
  if (!/["'`]/.test(first)) return MASK;
  return value.length > 1 && value.endsWith(first) ? `${first}${MASK}${first}` : `${first}${MASK}`;
}

function mask(text: string, maskValue: (value: string, key: string) => string): string {
  return PATTERNS.reduce(
    (rest, pattern) =>
      rest.replace(pattern, (_, key: string, between: string, value: string) => key + between + maskValue(value, key)),
    text,
  );
}

/** For what programs wrote: whatever follows such a key there is its value. */
export function redactSharedReport(text: string): string {
  return mask(text, maskWhole);
}

/** Only what looks like a secret: people also talk about passwords and count tokens. */
function maskSecret(value: string, key: string): string {
  return value.replace(/^["'`]?(?![{[(])[!-~]{4,}/, (start) => {
    const isSecret = /\d/.test(start) && !(/token$/i.test(key) && /^[\d.,%]+$/.test(start));
    return isSecret ? maskWhole(start) : start;
  });
}

/** For what people and agents wrote. The sentence around a secret stays. */
export function redactSharedWords(text: string): string {
  return mask(text, maskSecret);
}

/** For a value that stands beside its name. */
export function redactSharedField(name: string, value: string): string {
  return CREDENTIAL_FIELD.test(name.trim()) ? maskSecret(value, name.trim()) : value;
}
