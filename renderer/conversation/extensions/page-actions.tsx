import type { ReactNode } from "react";
import { SegmentedControl } from "../../ui-kit/index.ts";
import { SearchField } from "../frame/search-field.tsx";
import styles from "./extensions.module.css";
import { t } from "./texts.ts";

const ITEM_WIDTH = 88;
/** The control's padding, and the gaps between its items. */
const CONTAINER_MARGIN = 8;

interface ExtensionPageActionsProps<Value extends string> {
  readonly label: string;
  readonly items: readonly { readonly value: Value; readonly label: string; readonly count?: number }[];
  readonly value: Value;
  readonly onChange: (value: Value) => void;
  readonly search: string;
  readonly onSearchChange: (search: string) => void;
  readonly searchLabel: string;
  readonly itemWidth?: number;
  readonly containerWidth?: number;
  /** Buttons at the row's end. */
  readonly children?: ReactNode;
}

export function ExtensionPageActions<Value extends string>(props: ExtensionPageActionsProps<Value>) {
  const { label, items, value, onChange, search, onSearchChange, searchLabel, itemWidth = ITEM_WIDTH } = props;
  const containerWidth = props.containerWidth ?? items.length * itemWidth + CONTAINER_MARGIN;
  return (
    <div className={styles.actions}>
      <SegmentedControl {...{ label, items, value, onChange, itemWidth, containerWidth }} />
      <SearchField label={searchLabel} placeholder={t.searchHint()} query={search} onChange={onSearchChange} />
      {props.children}
    </div>
  );
}
