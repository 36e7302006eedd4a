import { type KeyboardEvent, useState } from "react";
import { COMMENT_AUTHOR, type SlideComment } from "../../../pptx-runtime/contract/index.ts";
import {
  Button,
  currentLanguage,
  defineMessages,
  EmptyState,
  holdKeys,
  IconButton,
  isComposing,
  SidePane,
  TextArea,
  takeKeys,
} from "../../ui-kit/index.ts";
import {
  api,
  closePane,
  type EditorCommand,
  editor,
  reportFailure,
  togglePane,
  useEditor,
  useSlideQuery,
} from "../editor/index.ts";
import { ON_SLIDES } from "../whole-slides/index.ts";
import styles from "./review.module.css";

const t = defineMessages({
  comments: ["批注", "Comments"],
  show: ["显示批注", "Show Comments"],
  new: ["新建批注", "New Comment"],
  prompt: ["为第 {n} 张幻灯片写批注…", "Comment on slide {n}…"],
  ownAuthor: ["Lumaro 用户", "Lumaro user"],
  add: ["添加批注", "Add Comment"],
  delete: ["删除批注", "Delete Comment"],
  none: ["这张幻灯片还没有批注", "This slide has no comments yet"],
  noneNote: ["写下的意见会随文件一起保存。", "What you write here is saved with the file."],
  threaded: ["这张幻灯片有新式批注", "This slide has comments of a newer kind"],
  threadedNote: [
    "此处无法显示带回复的新式批注，它们会原样保留在文件中。",
    "Comments with replies can't be shown here. They stay in the file as they are.",
  ],
  notAdded: ["批注未能添加，请再试一次。", "The comment could not be added. Please try again."],
});

const FIELD_ID = "new-comment";

export const showComments: EditorCommand = {
  id: "review.comments",
  label: t.show,
  icon: "comments",
  ...ON_SLIDES,
  checked: (state) => state.pane === "comments",
  run: () => togglePane("comments"),
};

export const newComment: EditorCommand = {
  id: "review.newComment",
  label: t.new,
  icon: "newComment",
  keys: ["Mod+Alt+M"],
  ...ON_SLIDES,
  run() {
    holdKeys();
    editor.setState({ pane: "comments" });
    // The pane is there by the next frame.
    requestAnimationFrame(() => void takeKeys(document.getElementById(FIELD_ID)));
  },
};

const askComments = (slideIndex: number) => api.getComments(slideIndex);
const askThreaded = (slideIndex: number) => api.hasThreadedComments(slideIndex);

export function CommentsPane() {
  const comments = useSlideQuery(askComments);
  const hasThreaded = useSlideQuery(askThreaded);
  return (
    <SidePane title={t.comments()} onClose={closePane} footer={<CommentForm />}>
      {hasThreaded && <EmptyState icon="comments" title={t.threaded()} description={t.threadedNote()} />}
      {hasThreaded === false && comments?.length === 0 && (
        <EmptyState icon="comments" title={t.none()} description={t.noneNote()} />
      )}
      <ul className={styles.comments}>
        {comments?.map((comment) => (
          <Comment key={`${comment.authorId}/${comment.idx}`} comment={comment} />
        ))}
      </ul>
    </SidePane>
  );
}

function Comment({ comment }: { readonly comment: SlideComment }) {
  const { authorId, idx, dt, text } = comment;
  const { author, initials } = comment.author === COMMENT_AUTHOR ? { author: t.ownAuthor(), initials: "L" } : comment;
  const date = new Date(dt);
  const remove = () => api.deleteComment({ slideIndex: editor.getState().current, authorId, idx }).catch(reportFailure);
  return (
    <li className={styles.comment}>
      <span aria-hidden className={styles.initials}>
        {[...(initials || author)].slice(0, 2).join("")}
      </span>
      <div className={styles.byline}>
        <strong>{author}</strong>
        {date.getTime() > 0 && (
          <time dateTime={dt}>
            {date.toLocaleString(currentLanguage(), { dateStyle: "medium", timeStyle: "short" })}
          </time>
        )}
      </div>
      <IconButton icon="delete" size="sm" label={t.delete()} onClick={remove} />
      <p className={styles.text}>{text}</p>
    </li>
  );
}

function CommentForm() {
  const slideIndex = useEditor((state) => state.current);
  const [draft, setDraft] = useState("");
  const [isSending, setSending] = useState(false);
  const text = draft.trim();
  async function add() {
    if (!text || isSending) return;
    setSending(true);
    try {
      if (await api.addComment({ slideIndex, text })) setDraft((now) => (now === draft ? "" : now));
      else reportFailure(t.notAdded());
    } catch (error) {
      reportFailure(error);
    } finally {
      setSending(false);
    }
  }
  function onKeyDown(event: KeyboardEvent) {
    if (event.key === "Enter" && (event.ctrlKey || event.metaKey) && !isComposing(event.nativeEvent)) void add();
  }
  return (
    <div className={styles.form}>
      <TextArea
        id={FIELD_ID}
        label={t.new()}
        placeholder={t.prompt({ n: slideIndex + 1 })}
        rows={3}
        value={draft}
        onValueChange={setDraft}
        onKeyDown={onKeyDown}
      />
      <Button variant="primary" disabled={!text} loading={isSending} onClick={add}>
        {t.add()}
      </Button>
    </div>
  );
}
