/**
 * Encrypts claims with AES-256-GCM. A token has a prefix, followed by the vector, the tag and the ciphertext in
 * base64url.
 */

interface Cipher {
  setAAD(data: Uint8Array): unknown;
  update(data: Uint8Array): Uint8Array;
  final(): Uint8Array;
}

/** The needed functions of `node:crypto`. The caller passes them, since pages import this folder, too. */
export interface TokenCrypto {
  randomBytes(size: number): Uint8Array;
  createHash(algorithm: "sha256"): { update(text: string): { digest(): Uint8Array } };
  createCipheriv(algorithm: "aes-256-gcm", key: Uint8Array, iv: Uint8Array): Cipher & { getAuthTag(): Uint8Array };
  createDecipheriv(
    algorithm: "aes-256-gcm",
    key: Uint8Array,
    iv: Uint8Array,
  ): Cipher & { setAuthTag(tag: Uint8Array): unknown };
}

/** The label is part of the key and of the associated data, so a token of one kind is never accepted as another. */
export interface TokenKind {
  readonly prefix: string;
  readonly label: string;
}

const MAX_TOKEN_LENGTH = 32_768;
const MAX_TOKEN_BYTES = 16_384;
const IV_BYTES = 12;
const HEAD_BYTES = IV_BYTES + 16;

export function isProcessSecret(secret: string): boolean {
  return secret.length >= 24 && secret.length <= 512;
}

export function seal(crypto: TokenCrypto, kind: TokenKind, secret: string, claims: object): string {
  const iv = crypto.randomBytes(IV_BYTES);
  const cipher = crypto.createCipheriv("aes-256-gcm", keyOf(crypto, kind, secret), iv);
  const ciphertext = run(cipher, kind, new TextEncoder().encode(JSON.stringify(claims)));
  return kind.prefix + toBase64Url([...iv, ...cipher.getAuthTag(), ...ciphertext]);
}

/** Undefined unless the token was sealed as this kind with this secret. */
export function unseal(crypto: TokenCrypto, kind: TokenKind, secret: string, token: string): unknown {
  if (!isProcessSecret(secret) || !token.startsWith(kind.prefix) || token.length > MAX_TOKEN_LENGTH) return undefined;
  try {
    const text = token.slice(kind.prefix.length);
    const bytes = fromBase64Url(text);
    // Used tokens are remembered by their text, so each must have only one valid spelling.
    if (bytes.length <= HEAD_BYTES || bytes.length > MAX_TOKEN_BYTES || toBase64Url(bytes) !== text) return undefined;
    const decipher = crypto.createDecipheriv("aes-256-gcm", keyOf(crypto, kind, secret), bytes.subarray(0, IV_BYTES));
    decipher.setAuthTag(bytes.subarray(IV_BYTES, HEAD_BYTES));
    return JSON.parse(new TextDecoder().decode(run(decipher, kind, bytes.subarray(HEAD_BYTES))));
  } catch {
    return undefined;
  }
}

function keyOf(crypto: TokenCrypto, { label }: TokenKind, secret: string): Uint8Array {
  return crypto.createHash("sha256").update(`${label}\0${secret}`).digest();
}

function run(cipher: Cipher, { label }: TokenKind, input: Uint8Array): Uint8Array {
  cipher.setAAD(new TextEncoder().encode(label));
  return Uint8Array.from([...cipher.update(input), ...cipher.final()]);
}

function toBase64Url(bytes: Iterable<number>): string {
  const binary = Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");
  return btoa(binary).replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "");
}

function fromBase64Url(text: string): Uint8Array {
  return Uint8Array.from(atob(text.replaceAll("-", "+").replaceAll("_", "/")), (byte) => byte.charCodeAt(0));
}
