import { isSamePath } from "../../../../shared/index.ts";
import { fileIconForName } from "../../../rich-content/index.ts";
import { Spinner } from "../../../ui-kit/index.ts";
import { useThreadState } from "../../chat/index.ts";
import { FileFace } from "../../file-face/index.ts";
import { openThreadFile, turnPage } from "../../previews/index.ts";
import { useThread } from "../../threads/index.ts";
import { FileMenu } from "../file-menu.tsx";
import { useShownPath } from "../shown-file.ts";
import { pagedDecksOf } from "../slide-pages.ts";
import { t } from "../texts.ts";
import styles from "./cards.module.css";

interface PagedDeckCardProps {
  readonly threadId: string;
  readonly displayName: string;
  readonly pagesDir: string;
  readonly status: "streaming" | "failed" | "done";
}

/**
 * The card of a presentation that consists of HTML pages. It offers all pages of the folder, including those from other
 * turns.
 */
export function PagedDeckCard({ threadId, displayName, pagesDir, status }: PagedDeckCardProps) {
  const messages = useThreadState(threadId, (state) => state.messages);
  const decks = pagedDecksOf(messages, useThread(threadId)?.projectPath);
  const slides = decks.find((deck) => isSamePath(deck.pagesDir, pagesDir))?.slides ?? [];
  const [first] = slides;
  const shownPath = useShownPath(threadId);
  const line = { streaming: t.deckStreaming(), failed: t.deckFailed(), done: t.deckDone({ n: slides.length }) }[status];
  function turnTo(path: string) {
    const isDeckShown = slides.some(({ htmlPath }) => isSamePath(htmlPath, shownPath));
    if (isDeckShown) turnPage(threadId, shownPath, path);
    else openThreadFile(threadId, path, { userInitiated: true });
  }
  const icon = (
    <span className={styles.deckIcon} title={status === "streaming" ? t.generating() : t.file()}>
      {status === "streaming" ? (
        <Spinner size={20} decorative />
      ) : (
        <img src={fileIconForName(".pptx")} alt="" width={36} />
      )}
    </span>
  );
  return (
    <div className={styles.deck} data-status={status} data-testid="cli-output-ppt-card">
      <div className={styles.deckHead}>
        <FileFace name={displayName} icon={icon}>
          <span title={line}>{line}</span>
        </FileFace>
        {first && <FileMenu threadId={threadId} name={displayName} path={first.htmlPath} />}
      </div>
      <ol aria-label={t.pages()}>
        {slides.map(({ pageNumber, htmlPath }) => (
          <li key={pageNumber}>
            <button
              type="button"
              aria-label={t.page({ n: pageNumber })}
              aria-current={isSamePath(htmlPath, shownPath)}
              onClick={() => turnTo(htmlPath)}
            >
              {pageNumber}
            </button>
          </li>
        ))}
      </ol>
    </div>
  );
}
