import styles from "./ribbon.module.css";

/** An empty ribbon, which is shown until the commands are loaded. */
export function RibbonRoom() {
  return (
    <div className={styles.ribbon} data-ui-chrome="">
      <div className={styles.strip} />
      <div className={styles.panel}>
        <div className={styles.groups} />
      </div>
    </div>
  );
}
