/** Finds credentials in free text: a key, a separator, and the value that others must not read. */

const CREDENTIAL_KEY = [
  "zv[_-]?access[_-]?key",
  "zv[_-]?secret[_-]?key",
  "cli[_-]?access[_-]?key",
  "cli[_-]?secret[_-]?key",
  "access[_-]?key[_-]?id",
  "access[_-]?key[_-]?secret",
  "access[_-]?key",
  "client[_-]?secret",
  "api[_-]?secret",
  "secret[_-]?access[_-]?key",
  "secret[_-]?key",
  "secret[_-]?id",
  "apikey",
  "api[_-]?key",
  "adminpass",
  "passwd",
  "password",
  "passcode",
  "private[_-]?key",
  "auth[_-]?token",
  "access[_-]?token",
  "refresh[_-]?token",
  "secret",
  "token",
  "pwd",
  "ak",
  "sk",
  "密码",
  "口令",
  "秘钥",
  "密钥",
].join("|");
const KEY_BOUNDARY = "(?<![A-Za-z0-9])";
const KEY = `(${KEY_BOUNDARY}(?:${CREDENTIAL_KEY}))`;

const VALUE_CHARS = "[^\\r\\n;；]+";
/** A value with a closing quotation mark is tried before one without. */
const QUOTED_VALUE = [
  String.raw`"(?:\\.|[^"\\\r\n])*"`,
  String.raw`'(?:\\.|[^'\\\r\n])*'`,
  "`[^`\\r\\n]*`",
  String.raw`"[^"\r\n]*`,
  String.raw`'[^'\r\n]*`,
  "`[^`\\r\\n]*",
].join("|");

/** Matches the names of fields that hold credentials. */
export const CREDENTIAL_FIELD = new RegExp(`${KEY_BOUNDARY}(?:${CREDENTIAL_KEY})$`, "i");

/** Captures the key, the separator and the value. */
export const KEY_VALUE_PATTERN = new RegExp(
  String.raw`${KEY}(\s*["']?\s*[=:：]\s*)(${QUOTED_VALUE}|${VALUE_CHARS})`,
  "gi",
);
export const KEY_QUOTED_VALUE_PATTERN = new RegExp(String.raw`${KEY}(["']?\s+)(${QUOTED_VALUE})`, "gi");
export const KEY_SPACE_VALUE_PATTERN = new RegExp(String.raw`${KEY}([ \t]+)([A-Za-z0-9+/=_-]{6,})`, "gi");
