import type { ReactNode } from "react";
import { classNames, ErrorBoundary } from "../../ui-kit/index.ts";
import styles from "./markdown.module.css";

interface OrAsWrittenProps {
  readonly text: string;
  readonly className?: string | undefined;
  readonly children: ReactNode;
}

export function AsWritten({ text, className }: Omit<OrAsWrittenProps, "children">) {
  return <div className={classNames(styles.markdown, styles.written, className)}>{text}</div>;
}

/** A text that can't be drawn stands there as it was written, and takes nothing else of the conversation with it. */
export function OrAsWritten({ text, className, children }: OrAsWrittenProps) {
  const written = <AsWritten text={text} className={className} />;
  return (
    <ErrorBoundary logAs="[Markdown]" resetKey={text} fallback={written}>
      {children}
    </ErrorBoundary>
  );
}
