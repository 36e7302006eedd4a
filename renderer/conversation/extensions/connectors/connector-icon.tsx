import { useState } from "react";
import { classNames, Icon } from "../../../ui-kit/index.ts";
import styles from "./connectors.module.css";

interface ConnectorIconProps {
  readonly iconUrl: string;
  /** The connector's name. Its first letter is shown when there is no picture. */
  readonly name?: string;
  readonly size?: number;
  readonly className?: string;
}

/** The icon of a connector. If its picture can't be loaded, the default one is shown. */
export function ConnectorIcon({ iconUrl, name = "", size = 40, className }: ConnectorIconProps) {
  const [failedUrl, setFailedUrl] = useState("");
  const place = { style: { width: size, height: size }, className: classNames(styles.icon, className) };
  if (iconUrl && iconUrl !== failedUrl)
    return <img src={iconUrl} alt="" draggable={false} onError={() => setFailedUrl(iconUrl)} {...place} />;
  const [letter] = name.trim().toUpperCase();
  return (
    <span aria-hidden {...place} style={{ ...place.style, fontSize: size * 0.45 }} data-letter={letter}>
      {!letter && <Icon name="plug" size={Math.round(size / 2)} />}
    </span>
  );
}
