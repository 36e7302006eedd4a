import type { ReactNode } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { Button } from "../controls/button.tsx";
import { Icon } from "../icons/icon.tsx";
import type { IconName } from "../icons/icon-table.ts";
import { t } from "../texts.ts";
import styles from "./status.module.css";

interface EmptyStateProps extends Styled {
  readonly title: string;
  readonly description?: ReactNode;
  readonly icon?: IconName;
  readonly image?: string;
  readonly imageClassName?: string;
  readonly action?: ReactNode;
}

/** Explains what an empty list is for, and how to add something. */
export function EmptyState({
  title,
  description,
  icon,
  image,
  imageClassName,
  action,
  className,
  ...rest
}: EmptyStateProps) {
  return (
    <div className={classNames(styles.empty, className)} {...rest}>
      {image && <img src={image} alt="" draggable={false} className={classNames(styles.picture, imageClassName)} />}
      {icon && (
        <span className={styles.badge}>
          <Icon name={icon} size={24} />
        </span>
      )}
      <div>{title}</div>
      {description && <div className={styles.description}>{description}</div>}
      {action && <div className={styles.action}>{action}</div>}
    </div>
  );
}

export function EmptyDataState({
  title = t.noData(),
  ...rest
}: Partial<Pick<EmptyStateProps, "title" | "imageClassName">>) {
  return <EmptyState image="/images/no-data.svg" title={title} {...rest} />;
}

interface NoSearchResultsProps extends Styled {
  readonly onClear?: () => void;
  readonly title?: string;
  readonly description?: string;
  readonly clearLabel?: string;
}

export function NoSearchResultsState(props: NoSearchResultsProps) {
  const {
    onClear,
    title = t.noMatch(),
    description = t.noMatchDetail(),
    clearLabel = t.clearFilters(),
    ...rest
  } = props;
  const action = onClear && <Button onClick={() => onClear()}>{clearLabel}</Button>;
  return (
    <EmptyState
      image="/images/no-search-results.svg"
      title={title}
      description={description}
      action={action}
      {...rest}
    />
  );
}
