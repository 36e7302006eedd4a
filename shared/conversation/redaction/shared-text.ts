/** Removes secrets from texts of a conversation that are shown to others. */
import {
  CREDENTIAL_FIELD,
  KEY_QUOTED_VALUE_PATTERN,
  KEY_SPACE_VALUE_PATTERN,
  KEY_VALUE_PATTERN,
} from "./credentials.ts";

const MASK = "••••";
const PATTERNS = [KEY_VALUE_PATTERN, KEY_QUOTED_VALUE_PATTERN, KEY_SPACE_VALUE_PATTERN];

/** Keeps the quotation marks, so that JSON remains valid. */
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

/** Removes secrets from the output of programs, in which anything that follows such a key is its value. */
export function redactSharedReport(text: string): string {
  return mask(text, maskWhole);
}

/** Masks a value only if it looks like a secret, since people also talk about passwords and count tokens. */
function maskSecret(value: string, key: string): string {
  return value.replace(/^["'`]?(?![{[(])[!-~]{4,}/, (start) => {
    const isSecret = /\d/.test(start) && !(/token$/i.test(key) && /^[\d.,%]+$/.test(start));
    return isSecret ? maskWhole(start) : start;
  });
}

/** Removes secrets from texts of people and agents. The sentences around them are kept. */
export function redactSharedWords(text: string): string {
  return mask(text, maskSecret);
}

/** Masks the value of a field if its name says that it is a secret. */
export function redactSharedField(name: string, value: string): string {
  return CREDENTIAL_FIELD.test(name.trim()) ? maskSecret(value, name.trim()) : value;
}
