import { type KeyboardEvent, useEffect, useState } from "react";
import {
  arrangeOutlinePages,
  type OutlinePage,
  outlineIntroduction,
  outlinePages,
  rewriteOutlinePageTitle,
} from "../../../shared/conversation/index.ts";
import { MarkdownContent } from "../../rich-content/index.ts";
import { Button, isComposing, Spinner, TextInput, toast } from "../../ui-kit/index.ts";
import { useThreadState } from "../chat/index.ts";
import { reportAskUserInteraction, useOpenQuestion } from "../interactions/index.ts";
import { changeOutlineDraft, useOutlineDraft } from "./drafts.ts";
import styles from "./outline.module.css";
import { OutlinePages } from "./outline-pages.tsx";
import { type OfOutline, useOutlineSubmission } from "./submitting.ts";
import { t } from "./texts.ts";

const WISH_MAX_LENGTH = 2000;

/** Shows what each page of a presentation will say. The person can change it and then have the presentation made. */
export function OutlinePane(props: OfOutline) {
  const { threadId, messageId, outline } = props;
  const { text, wish, isSent } = useOutlineDraft(messageId, outline);
  const question = useOpenQuestion(threadId);
  const request = question?.outlineOf === messageId ? question : undefined;
  const isWriting = useThreadState(threadId, ({ messages }) =>
    messages.some((one) => one.id === messageId && one.isStreaming),
  );
  const { isUnderWay, failure, submitOutline } = useOutlineSubmission(props, request);
  // The pages' keys. A page that moves keeps its key, and thereby the focus.
  const [keys, setKeys] = useState<readonly number[]>();
  /** Undoes the last removal. It is offered until something else is changed. */
  const [undo, setUndo] = useState<{ readonly offer: string; readonly run: () => void }>();
  useEffect(() => undo && toast(undo.offer, { action: { label: t.undo(), run: undo.run } }), [undo]);
  const isOpen = !outline.isAgreed && !isSent;
  const { name, body } = outlineIntroduction(text);
  const pages = outlinePages(text);
  const pageKeys = keys ?? pages.map((_, place) => place);

  function change(next: string, nextKeys: readonly number[] | undefined, offer?: string) {
    setKeys(nextKeys);
    changeOutlineDraft(messageId, outline, { text: next });
    setUndo(offer ? { offer, run: () => change(text, pageKeys) } : undefined);
  }
  function retitle(page: OutlinePage, title: string) {
    change(rewriteOutlinePageTitle(text, page, title), pageKeys);
  }
  function arrange(places: readonly number[]) {
    const placeKeys = places.map((place) => pageKeys[place] ?? place);
    change(arrangeOutlinePages(text, places), placeKeys, places.length < pages.length ? t.removed() : undefined);
  }
  function touch() {
    if (request) void reportAskUserInteraction(request.requestId);
  }
  function onWishKey(event: KeyboardEvent) {
    if (event.key === "Enter" && !event.repeat && !isComposing(event.nativeEvent)) void submitOutline();
  }
  return (
    <section
      aria-label={t.outline()}
      className={styles.pane}
      onPointerDown={touch}
      onPointerMove={touch}
      onWheel={touch}
      onKeyDown={touch}
    >
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard */}
      <div tabIndex={0} className={styles.scroller}>
        <header>
          <h2>{name || t.presentation()}</h2>
          <span>{t.pages({ n: pages.length })}</span>
        </header>
        {body && <MarkdownContent content={body} />}
        <OutlinePages pages={pages} keys={pageKeys} onRetitle={isOpen ? retitle : undefined} onArrange={arrange} />
      </div>
      {!isOpen && isWriting && (
        <footer>
          <p role="status">
            <Spinner decorative />
            {t.making()}
          </p>
        </footer>
      )}
      {isOpen && (
        <footer>
          {failure && <p role="alert">{failure}</p>}
          <TextInput
            label={t.wish()}
            placeholder={t.wishHint()}
            value={wish}
            maxLength={WISH_MAX_LENGTH}
            onValueChange={(next) => changeOutlineDraft(messageId, outline, { wish: next })}
            onKeyDown={onWishKey}
          />
          <div>
            {text !== outline.text && (
              <Button variant="ghost" onClick={() => change(outline.text, undefined, t.restored())}>
                {t.restore()}
              </Button>
            )}
            <Button variant="primary" disabled={!request && isWriting} loading={isUnderWay} onClick={submitOutline}>
              {t.go()}
            </Button>
          </div>
        </footer>
      )}
    </section>
  );
}
