/** Uses dots, since Markdown would interpret asterisks. */
function mask(value: string): string {
  return value.length < 16 ? "••••" : `${value.slice(0, 2)}••••${value.slice(-4)}`;
}

const KEY =
  /(?:(?<![a-z\d])(?:(?:api|access|secret|private|app)[_ -]?key|(?:client|api|app)[_-]?secret|(?:auth|access|refresh)[_-]?token|secret|token|passw(?:or)?d|passcode|pwd)|密码|口令|密钥|秘钥)/
    .source;
const PEM_BEGIN = "-----BEGIN [A-Z ]{0,20}PRIVATE KEY-----";

const KEY_BLOCK = new RegExp(`${PEM_BEGIN}[^]*?-----END [A-Z ]{0,20}PRIVATE KEY-----`, "g");
const OPEN_KEY_BLOCK = new RegExp(String.raw`${PEM_BEGIN}(?:\s+(?:[\w+/=]{16,}|[\w+/=]+$))+`, "g");
const IN_ADDRESS = /(:\/\/[^\s:/@]{1,100}:)[^\s/@]{1,200}@/g;
const QUOTED = new RegExp(String.raw`(${KEY}["']?[ \t]*[:=：][ \t]*["'])([!#-&(-~]{6,})(["'])`, "gi");
const IN_QUERY = /([?&](?:key|sig|signature)=)([\w%+/=-]{16,})(&|\b)/gi;
/**
 * A value without quotation marks must contain a digit, and must not be a call. `token: string` and `password =
 * read2()` are code.
 */
const BARE = new RegExp(
  String.raw`(${KEY}(?:\*\*)?[ \t]*[:=：](?:\*\*)?[ \t]*\x60?)(?=[\w+/=.!@#$%^-]{0,64}\d)([\w+/=.!@#$%^-]{8,2000})(?![\w+/=.!@#$%^(-])`,
  "gi",
);
const BEARER = /\b((?:Bearer|Basic) )(?=[\w+/=.~-]{0,64}\d)([\w+/=.~-]{16,})/g;
const PREFIXED = /\b(sk-|gh[pousr]_|github_pat_|xox[abprs]-|AKIA|AIza)(?=[\w-]{0,64}[\dA-Z])([\w-]{16,})/g;

/** Masks keys, passwords and tokens for display. */
export function redactSensitiveText(text: string): string {
  const between = (_: string, before: string, value: string, after: string) => before + mask(value) + after;
  const behind = (_: string, before: string, value: string) => before + mask(value);
  return text
    .replace(KEY_BLOCK, (block) => `${block.slice(0, 5)}[REDACTED PRIVATE KEY]${block.slice(-4)}`)
    .replace(OPEN_KEY_BLOCK, (block) => `${block.slice(0, 5)}[REDACTED PRIVATE KEY]`)
    .replace(IN_ADDRESS, "$1****@")
    .replace(QUOTED, between)
    .replace(IN_QUERY, between)
    .replace(BARE, behind)
    .replace(BEARER, behind)
    .replace(PREFIXED, behind);
}
