import { type ReactNode, useState } from "react";
import { Details, defineMessages } from "../../ui-kit/index.ts";
import styles from "./more-options.module.css";

const t = defineMessages({ more: ["更多", "More"] });

interface MoreOptionsProps {
  /** Opens the options at first, because some of them differ from their defaults. */
  readonly startsOpen: boolean;
  /** Keeps the options open, because one of them must be corrected before the form can be saved. */
  readonly isInTheWay?: boolean;
  readonly children: ReactNode;
}

/** The fields of a form that have good defaults. They are folded away. */
export function MoreOptions({ startsOpen, isInTheWay = false, children }: MoreOptionsProps) {
  const [isOpen, setOpen] = useState(startsOpen);
  return (
    <Details label={t.more()} open={isOpen || isInTheWay} onToggle={setOpen} className={styles.more}>
      {children}
    </Details>
  );
}
