import type { ReactNode } from "react";
import { SegmentedControl } from "../../ui-kit/index.ts";
import { SearchField } from "../screen-kit/index.ts";
import styles from "./extensions.module.css";
import { t } from "./texts.ts";

interface ExtensionPageActionsProps<Value extends string> {
  readonly label: string;
  readonly items: readonly { readonly value: Value; readonly label: string }[];
  readonly value: Value;
  readonly onChange: (value: Value) => void;
  readonly search: string;
  readonly onSearchChange: (search: string) => void;
  readonly searchLabel: string;
  /** Buttons at the row's end. */
  readonly children: ReactNode;
}

export function ExtensionPageActions<Value extends string>(props: ExtensionPageActionsProps<Value>) {
  const { label, items, value, onChange, search, onSearchChange, searchLabel, children } = props;
  return (
    <div className={styles.actions}>
      <SegmentedControl {...{ label, items, value, onChange }} itemWidth={88} />
      <SearchField label={searchLabel} placeholder={t.searchHint()} query={search} onChange={onSearchChange} />
      {children}
    </div>
  );
}
