import { Button } from "../../ui-kit/index.ts";
import { t } from "../texts.ts";
import { useCopy } from "../use-copy.ts";
import styles from "./markdown.module.css";

export function CodeBlockWithCopy({ source, language }: { readonly source: string; readonly language?: string }) {
  const { copied, copy } = useCopy(1500);
  return (
    <div className={styles.codeBlock}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: long lines are scrolled to by keyboard */}
      <pre tabIndex={0}>
        <code className={language && `language-${language}`}>{source}</code>
      </pre>
      <Button data-density="compact" className={styles.copy} onClick={() => copy(source)}>
        {copied ? t.copied() : t.copy()}
      </Button>
    </div>
  );
}
