import type { MouseEvent } from "react";
import { Button, Icon } from "../../ui-kit/index.ts";
import type { Media } from "../media.ts";
import { t } from "../texts.ts";
import styles from "./images.module.css";

interface WebFileOfferProps {
  readonly media: Extract<Media, { readonly status: "unasked" }>;
  readonly label?: string;
}

/** Shown in place of a picture or recording from the web, until the person wants to load it. */
export function WebFileOffer({ media: { host, load }, label }: WebFileOfferProps) {
  // Stops the event, since the button may be within a link.
  const on = (run: () => void) => (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    run();
  };
  return (
    <span className={styles.offer} title={t.webFileHint({ host })}>
      <Icon name="image" />
      <span>{label || t.webFile()}</span>
      <span className={styles.host}>{host}</span>
      <Button variant="link" onClick={on(() => load("file"))}>
        {t.loadWebFile()}
      </Button>
      <Button variant="link" onClick={on(() => load("host"))}>
        {t.allowWebHost()}
      </Button>
    </span>
  );
}
