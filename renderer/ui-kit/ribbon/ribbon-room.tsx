import styles from "./ribbon.module.css";

/** A ribbon without its commands, for as long as these are on their way. */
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
