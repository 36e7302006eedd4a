/** A message without any controls, for documents that are read elsewhere. */
import { attachmentsOf, type ChatMessage, displayBlocksOf } from "../../../shared/conversation/index.ts";
import { fileNameOf } from "../../../shared/index.ts";
import { InlineText, MarkdownContent } from "../../rich-content/index.ts";
import { Icon } from "../../ui-kit/index.ts";
import { AgentAvatar, useAgent } from "../agents/index.ts";
import { FileFace, fileKindName, fileTitle, formatFileKindLabel } from "../file-face/index.ts";
import styles from "./bubble.module.css";
import { failureText } from "./error-report.ts";
import { parseSelectionRewrite, QuotedRewrite } from "./selection-rewrite.tsx";
import still from "./still-message.module.css";
import { t } from "./texts.ts";

export function StillMessage({ message }: { readonly message: ChatMessage }) {
  if (message.type === "user") return <Question message={message} />;
  if (message.type === "assistant") return <Answer message={message} />;
  const { content, variant = "info" } = message;
  return (
    <p data-variant={variant} className={styles.system}>
      <Icon name={variant} size={14} />
      {content}
    </p>
  );
}

/** The text that is shown as the person's message. */
export function shownTextOf({ content, contentBlocks }: ChatMessage): string {
  return contentBlocks?.find((block) => block.type === "text")?.text ?? content;
}

/** Pictures that were shown with a message, for instance of the part of a slide that it is about. */
function picturesShownWith(message: ChatMessage) {
  return displayBlocksOf(message).filter((block) => block.type === "image");
}

function Question({ message }: { readonly message: ChatMessage }) {
  const rewrite = parseSelectionRewrite(message.contentBlocks);
  const said = shownTextOf(message);
  return (
    <article aria-label={t.myMessage()} className={styles.user}>
      <ul className={still.files} data-sent="">
        {[...picturesShownWith(message), ...attachmentsOf(message)].map((block) =>
          block.type === "image" ? (
            <li key={block.url} className={still.picture}>
              <img src={block.url} alt={block.fileName ?? ""} />
            </li>
          ) : (
            <li key={block.url}>
              <FileFace name={block.fileName}>{formatFileKindLabel(block.fileName, block.fileSize)}</FileFace>
            </li>
          ),
        )}
        <DeliveredFiles message={message} />
      </ul>
      {said && (
        <div className={styles.said}>{rewrite ? <QuotedRewrite rewrite={rewrite} /> : <InlineText text={said} />}</div>
      )}
    </article>
  );
}

function DeliveredFiles({ message }: { readonly message: ChatMessage }) {
  return deliveredPaths(message).map((path) => {
    const name = fileNameOf(path);
    return (
      <li key={path}>
        <FileFace name={name} title={fileTitle(name)}>
          {fileKindName(path)}
        </FileFace>
      </li>
    );
  });
}

/** The paths of the files that were delivered with a message. */
export function deliveredPaths({ extra }: ChatMessage): string[] {
  return [...new Set(extra?.sendFileReady?.events.flatMap(({ paths }) => paths))];
}

function Answer({ message }: { readonly message: ChatMessage }) {
  const { agentId, content, extra } = message;
  const agent = useAgent(agentId) ?? { displayName: agentId ?? t.agent(), avatar: "" };
  return (
    <article aria-label={t.replyOf({ name: agent.displayName })} className={styles.assistant}>
      <AgentAvatar agent={agent} size={32} />
      <div className={styles.parts}>
        <div className={styles.name}>
          <span>{agent.displayName}</span>
        </div>
        {content && (
          <div className={styles.answer}>
            <MarkdownContent parseRichContent content={content} messageId={message.id} />
          </div>
        )}
        <ul className={still.files}>
          <DeliveredFiles message={message} />
        </ul>
        {extra?.errorFallback && (
          <div className={styles.failure}>
            <Icon name="error" className={styles.failureIcon} />
            <MarkdownContent content={failureText(extra.errorFallback)} />
          </div>
        )}
      </div>
    </article>
  );
}
