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

/** If rendering a text fails, it is shown as it was written. The rest of the conversation isn't affected. */
export function OrAsWritten({ text, className, children }: OrAsWrittenProps) {
  const written = <AsWritten text={text} className={className} />;
  return (
    <ErrorBoundary logAs="[Markdown]" resetKey={text} fallback={written}>
      {children}
    </ErrorBoundary>
  );
}
