import { createElement, Fragment, useContext } from "react";
import { Icon, MaskIcon } from "../../ui-kit/index.ts";
import { localPathOf, useBasePath } from "../addresses.ts";
import { useHost } from "../host.ts";
import { fileIconForName } from "../text/file-icon.ts";
import { redactSensitiveText } from "../text/redact.ts";
import styles from "./inline.module.css";
import { ExternalLink, FileLink } from "./links.tsx";
import { InsideLinkContext, type TextOptions, TextOptionsContext } from "./text-options.ts";
import { highlightSearchMatches, markTokens, type Token, tokenizeInlineText, type Vocabulary } from "./tokens.ts";

/**
 * Matches web addresses. Chinese text may follow without a space, so an address only has ASCII characters. Punctuation
 * at its end belongs to the sentence.
 */
const ADDRESS = /\b(?:https?:\/\/|www\.)(?:[\w!#$%&*+,./:;=?@~•-]|\([\w%.,-]*\))*(?:[\w#%&+/=-]|\([\w%.,-]*\))/gi;

const NAME = String.raw`[\p{L}\p{N}_.@-]`;
const ROOT = String.raw`(?:[A-Za-z]:[\\/]|/|\.{1,2}/|[A-Za-z_][\w.-]*/)`;
/**
 * Matches paths: a root or a folder with a Latin name, a file name with an extension, and optionally a line with a
 * column or a last line.
 */
const PATH = new RegExp(
  String.raw`(?<![^\s(（：“「，、])(${ROOT}(?:${NAME}+[\\/])*${NAME}+?\.[A-Za-z][A-Za-z\d]{0,7})(?![\w/\\]|\.\w)(?::(\d+)(?:[:-]\d+)?)?`,
  "gu",
);
const UPLOADED = /(?:^|[\\/])(?:uploads|input)[\\/]([^\\/]+)$/;

function draw(token: Token, vocabulary: Vocabulary, basePath: string | undefined) {
  const { text } = token;
  switch (token.kind) {
    case "text":
      return text;
    case "match":
      return <mark className={styles.match}>{text}</mark>;
    case "mention":
      return <span className={`user-question-mention ${styles.mention}`}>{text}</span>;
    case "skill":
      return (
        <span className={styles.skill} data-skill-token="true" data-skill-id={token.name}>
          <MaskIcon src="/icons/menu/skills.svg" size={14} />
          {text}
        </span>
      );
    case "quickAction":
      return (
        <span className={styles.pill} data-quick-action-token="true">
          <Icon name={vocabulary.quickActions?.find(({ label }) => label === text)?.icon ?? "magic"} size={14} />
          {text}
        </span>
      );
    case "upload":
      return (
        <span className={styles.pill} data-inspiration-file-token="true" title={text}>
          <MaskIcon src={fileIconForName(text)} size={14} preserveOriginalColor />
          {text}
        </span>
      );
    case "address":
      return <ExternalLink href={/^www/i.test(text) ? `https://${text}` : text}>{text}</ExternalLink>;
    case "path": {
      const path = localPathOf(token.path, basePath);
      if (!path) return <span className={styles.path}>{text}</span>;
      return (
        <FileLink path={path} line={token.line}>
          {text}
        </FileLink>
      );
    }
  }
}

function useWords(split: (vocabulary: Vocabulary, options: TextOptions) => Token[], highlight?: string) {
  const { vocabulary = {} } = useHost();
  const options = useContext(TextOptionsContext);
  const basePath = useBasePath();
  const isInsideLink = useContext(InsideLinkContext);
  let tokens = split(vocabulary, options);
  if (!isInsideLink) tokens = linkifyFilePaths(options.disableLinkify ? tokens : linkifyAddresses(tokens));
  const pieces = highlightSearchMatches(tokens, highlight ?? options.searchHighlightQuery);
  return createElement(Fragment, null, ...pieces.map((token) => draw(token, vocabulary, basePath)));
}

/** A piece of text within Markdown. */
export function Words({ text }: { readonly text: string }) {
  return useWords((vocabulary, options) =>
    tokenizeInlineText(text, vocabulary, options.enableSkillAndQuickActionTokens),
  );
}

/** Models often format file names as code. These are links as well. */
export function InlineCode({ text }: { readonly text: string }) {
  const basePath = useBasePath();
  const isInsideLink = useContext(InsideLinkContext);
  const [token, more] = linkifyFilePaths([{ kind: "text", text }]);
  const isPath = token?.kind === "path" && !more && !isInsideLink && localPathOf(token.path, basePath);
  return <code>{isPath ? draw(token, {}, basePath) : text}</code>;
}

/** The text of a person, without Markdown, but with chips, mentions and links. */
export function InlineText({ text, highlight }: { readonly text: string; readonly highlight?: string | undefined }) {
  return useWords(
    (vocabulary) =>
      tokenizeInlineText(redactSensitiveText(text), vocabulary, true).flatMap((token) =>
        token.kind === "text" ? tokenizeInlineText(token.text, vocabulary) : token,
      ),
    highlight,
  );
}

function linkifyAddresses(tokens: readonly Token[]): Token[] {
  return markTokens(tokens, ADDRESS, ([text]) => ({ kind: "address", text }));
}

function linkifyFilePaths(tokens: readonly Token[]): Token[] {
  return markTokens(tokens, PATH, ([text, path = "", line]) => {
    const uploaded = UPLOADED.exec(path)?.[1];
    return uploaded ? { kind: "upload", text: uploaded } : { kind: "path", text, path, line };
  });
}
