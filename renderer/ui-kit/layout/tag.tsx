import type { ComponentProps } from "react";
import { classNames } from "../class-names.ts";
import styles from "./status.module.css";

interface TagProps extends ComponentProps<"span"> {
  readonly size?: "sm" | "md" | "lg";
  readonly color?: "default" | "red" | "orange" | "green" | "blue" | "purple";
}

export function Tag({ size = "md", color = "default", className, ...rest }: TagProps) {
  return <span className={classNames(styles.tag, className)} data-size={size} data-color={color} {...rest} />;
}
