import type { KeyboardEvent, ReactNode } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { EmptyDataState } from "./empty-state.tsx";
import styles from "./table.module.css";

export interface Column<Row> {
  readonly id: string;
  readonly header: ReactNode;
  readonly cell: (row: Row) => ReactNode;
  readonly width?: number;
  readonly align?: "start" | "center" | "end";
}

interface TableProps<Row> extends Styled {
  readonly label: string;
  readonly columns: readonly Column<Row>[];
  readonly rows: readonly Row[];
  readonly rowKey: (row: Row) => string;
  readonly selectedKey?: string;
  /** Makes the rows clickable, and reachable by keyboard. */
  readonly onRowClick?: (row: Row) => void;
  readonly empty?: ReactNode;
}

export function Table<Row>({
  label,
  columns,
  rows,
  rowKey,
  selectedKey,
  onRowClick,
  empty,
  className,
  ...rest
}: TableProps<Row>) {
  function onKeyDown(event: KeyboardEvent, row: Row) {
    if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
    event.preventDefault();
    onRowClick?.(row);
  }
  return (
    <div className={classNames(styles.frame, className)} {...rest}>
      <table aria-label={label} className={styles.table}>
        <thead>
          <tr>
            {columns.map(({ id, header, width, align }) => (
              <th key={id} scope="col" style={{ width, textAlign: align }}>
                {header}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr
              key={rowKey(row)}
              aria-current={rowKey(row) === selectedKey || undefined}
              tabIndex={onRowClick && 0}
              onClick={() => onRowClick?.(row)}
              onKeyDown={(event) => onKeyDown(event, row)}
            >
              {columns.map(({ id, cell, align }) => (
                <td key={id} style={{ textAlign: align }}>
                  {cell(row)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      {rows.length === 0 && (empty ?? <EmptyDataState />)}
    </div>
  );
}
