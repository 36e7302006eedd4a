/** Requests on selected elements, gathered to be run together. An item leaves when its elements have been changed. */
import { Button, IconButton } from "../../../ui-kit/index.ts";
import { editor, goToSlide, reportFailure, select, useEditor } from "../../editor/index.ts";
import { removeFromQueue, runQueue } from "../run/requests.ts";
import { scopedNodes, slideIndexOf } from "../scope.ts";
import { type QueueItem, useAi } from "../store.ts";
import styles from "./panel.module.css";
import { t } from "./texts.ts";

export function Queue() {
  const queue = useAi((state) => state.queue);
  const busy = useAi((state) => state.busy);
  if (queue.length === 0) return null;
  const title = t.queue({ count: queue.length });
  return (
    <section aria-label={title} className={styles.queue}>
      <div className={styles.row}>
        <strong className={styles.grow}>{title}</strong>
        <Button icon="play" disabled={busy} onClick={() => runQueue().catch(reportFailure)}>
          {t.runQueue()}
        </Button>
      </div>
      <ul className={styles.choices}>
        {queue.map((item) => (
          <Item key={item.key} item={item} />
        ))}
      </ul>
    </section>
  );
}

function Item({ item }: { readonly item: QueueItem }) {
  const { scope, instruction } = item;
  const index = useEditor(({ slides }) => slideIndexOf(scope, slides));
  const isGone = useEditor(({ slides }) => scopedNodes(scope, slides[index]).length === 0);
  const inMaster = useEditor((state) => state.master !== null);
  function reveal() {
    goToSlide(index);
    select(scopedNodes(scope, editor.getState().slides[index]).map((node) => node.sourceId));
  }
  return (
    <li className={styles.row}>
      <button type="button" className={styles.choice} disabled={isGone || inMaster} onClick={reveal}>
        <span className={styles.clipped}>{instruction}</span>
        <span className={styles.note}>{isGone ? t.gone() : t.slide({ number: index + 1 })}</span>
      </button>
      <IconButton
        icon="close"
        size="xs"
        label={t.remove({ name: instruction })}
        onClick={() => removeFromQueue(item)}
      />
    </li>
  );
}
