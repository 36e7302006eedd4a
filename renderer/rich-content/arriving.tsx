import { Spinner } from "../ui-kit/index.ts";
import styles from "./box.module.css";
import { t } from "./texts.ts";

/** A placeholder for content that can only be shown when it is complete. */
export function Arriving() {
  return (
    <div role="status" className={styles.arriving} data-arriving="">
      <Spinner decorative />
      {t.arriving()}
    </div>
  );
}
