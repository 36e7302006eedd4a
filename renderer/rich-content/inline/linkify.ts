import { markTokens, type Token } from "./tokens.ts";

/** Chinese text goes on without a blank, so an address ends with its ASCII, and never in a sentence's punctuation. */
const ADDRESS = /\b(?:https?:\/\/|www\.)(?:[\w!#$%&*+,./:;=?@~•-]|\([\w%.,-]*\))*(?:[\w#%&+/=-]|\([\w%.,-]*\))/gi;

export function linkifyAddresses(tokens: readonly Token[]): Token[] {
  return markTokens(tokens, ADDRESS, ([text]) => ({ kind: "address", text }));
}

const NAME = String.raw`[\p{L}\p{N}_.@-]`;
const ROOT = String.raw`(?:[A-Za-z]:[\\/]|/|\.{1,2}/|[A-Za-z_][\w.-]*/)`;
/** A root or a Latin folder, a name with an extension, and perhaps a line with a column or a last line. */
const PATH = new RegExp(
  String.raw`(?<![^\s(（：“「，、])(${ROOT}(?:${NAME}+[\\/])*${NAME}+?\.[A-Za-z][A-Za-z\d]{0,7})(?![\w/\\]|\.\w)(?::(\d+)(?:[:-]\d+)?)?`,
  "gu",
);
const UPLOADED = /(?:^|[\\/])(?:uploads|input)[\\/]([^\\/]+)$/;

export function linkifyFilePaths(tokens: readonly Token[]): Token[] {
  return markTokens(tokens, PATH, ([text, path = "", line]) => {
    const uploaded = UPLOADED.exec(path)?.[1];
    return uploaded ? { kind: "upload", text: uploaded } : { kind: "path", text, path, line };
  });
}
