import { Spinner } from "../ui-kit/index.ts";
import styles from "./box.module.css";
import { t } from "./texts.ts";

/** Stands for something that cannot be shown by halves. */
export function Arriving() {
  return (
    <div role="status" className={styles.arriving} data-arriving="">
      <Spinner decorative />
      {t.arriving()}
    </div>
  );
}
