import type { ReactNode } from "react";
import { Link } from "react-router";
import styles from "./card-grid.module.css";

interface CardGridProps {
  readonly label?: string;
  /** One to three columns, by the width of the window; else as many as there is room for. */
  readonly isWide?: boolean;
  readonly children: ReactNode;
}

export function CardGrid({ label, isWide, children }: CardGridProps) {
  return (
    <ul aria-label={label} className={styles.grid} data-wide={isWide}>
      {children}
    </ul>
  );
}

interface CardProps {
  /** 40 or 48 pixels wide. */
  readonly picture: ReactNode;
  readonly name: string;
  /** Said in place of the name. */
  readonly label?: string;
  /** Where all of the card but its controls leads, or what a press on that does. */
  readonly opens?: string | (() => void);
  /** Below the name: tags, or a line of text. */
  readonly badges: ReactNode;
  /** In the corner. */
  readonly toggle?: ReactNode;
  readonly isOff?: boolean;
  /** Two lines of it show. */
  readonly text: ReactNode;
  readonly actions: ReactNode;
  /** Between the text and the actions. A control in it needs `position: relative`, to be above the card's own link. */
  readonly children?: ReactNode;
}

/** A thing that people look after, in a `CardGrid`. */
export function Card({ picture, badges, toggle, isOff, text, actions, children, ...name }: CardProps) {
  return (
    <li className={styles.card} data-off={isOff}>
      <div className={styles.head}>
        <div className={styles.picture}>{picture}</div>
        <div className={styles.names}>
          <Name {...name} />
          <div className={styles.badges}>{badges}</div>
        </div>
        {toggle && <div className={styles.toggle}>{toggle}</div>}
      </div>
      <p className={styles.text}>{text}</p>
      {children}
      <div className={styles.actions}>{actions}</div>
    </li>
  );
}

function Name({ name, label, opens }: Pick<CardProps, "name" | "label" | "opens">) {
  const shown = { "aria-label": label, title: name, className: styles.name, children: name };
  if (opens === undefined) return <span {...shown} />;
  if (typeof opens === "string") return <Link to={opens} {...shown} />;
  return <button type="button" onClick={opens} {...shown} />;
}
