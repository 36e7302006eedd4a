import type { ReactNode } from "react";
import { Link } from "react-router";
import styles from "./card-grid.module.css";

interface CardGridProps {
  readonly label?: string;
  /** Shows one to three columns, depending on the window's width. Otherwise there are as many as fit. */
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
  /** A picture that is 40 or 48 pixels wide. */
  readonly picture: ReactNode;
  readonly name: string;
  /** The accessible name, if it isn't the card's name. */
  readonly label?: string;
  /** The address or action that a click on the card opens, unless it hits a control. */
  readonly opens?: string | (() => void);
  /** Tags or a line of text below the name. */
  readonly badges: ReactNode;
  /** A switch in the card's corner. */
  readonly toggle?: ReactNode;
  readonly isOff?: boolean;
  /** The description, of which two lines are shown. */
  readonly text: ReactNode;
  readonly actions: ReactNode;
  /**
   * Is shown between the text and the actions. Controls in it need `position: relative`, so that they lie above the
   * card's own link.
   */
  readonly children?: ReactNode;
}

/** A card in a `CardGrid`, for something that people manage. */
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
