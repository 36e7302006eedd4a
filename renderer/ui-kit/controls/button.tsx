import type { ComponentProps, ReactElement } from "react";
import { classNames } from "../class-names.ts";
import { Icon } from "../icons/icon.tsx";
import type { IconName } from "../icons/icon-table.ts";
import { Spinner } from "../layout/progress.tsx";
import { Tooltip } from "../overlays/tooltip.tsx";
import styles from "./button.module.css";

interface ButtonProps extends ComponentProps<"button"> {
  readonly variant?: "default" | "primary" | "danger" | "ghost" | "link";
  readonly icon?: IconName;
  /** Shows a spinner and ignores clicks. The button keeps the focus. */
  readonly loading?: boolean;
}

export function Button({ variant = "default", icon, loading, className, children, onClick, ...rest }: ButtonProps) {
  return (
    <button
      type="button"
      className={classNames(styles.button, className)}
      data-variant={variant}
      aria-busy={loading}
      onClick={loading ? (event) => event.preventDefault() : onClick}
      {...rest}
    >
      {loading ? <Spinner decorative /> : icon && <Icon name={icon} />}
      {children}
    </button>
  );
}

const ICON_SIZES = { xs: 14, sm: 16, md: 16, lg: 20 };

interface IconButtonProps extends ComponentProps<"button"> {
  readonly icon: IconName | ReactElement;
  /** The accessible name, which is also the tooltip if there is no `title`. */
  readonly label: string;
  readonly size?: keyof typeof ICON_SIZES;
}

export function IconButton({ icon, label, size = "md", className, ...rest }: IconButtonProps) {
  return (
    <Tooltip content={label} disabled={Boolean(rest.title || rest["aria-expanded"])}>
      <button
        type="button"
        aria-label={label}
        className={classNames(styles.iconButton, className)}
        data-size={size}
        {...rest}
      >
        {typeof icon === "string" ? <Icon name={icon} size={ICON_SIZES[size]} /> : icon}
      </button>
    </Tooltip>
  );
}
