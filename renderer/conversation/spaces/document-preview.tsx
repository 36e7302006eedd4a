import styles from "./spaces.module.css";
import { TessaryView } from "./tessary-view.tsx";

/** Shows a cloud document beside the thread that links to it. */
export function DocumentPreview({ url }: { readonly url: string }) {
  return (
    <TessaryView page={url}>
      {(actions, view) => (
        <>
          <div className={styles.previewBar}>
            <span title={url}>{url}</span>
            {actions}
          </div>
          {view}
        </>
      )}
    </TessaryView>
  );
}
