import { type ReactNode, useId } from "react";
import { Button, Details, defineMessages, Icon } from "../../ui-kit/index.ts";
import styles from "./error-screens.module.css";

const t = defineMessages({
  title: ["PPTX 编辑器暂时无法启动", "The PPTX editor cannot start right now"],
  guidance: [
    "如仍无法打开，请使用主界面的恢复或关闭入口处理；未保存的更改需确认后再保存或放弃。",
    "If it still won't open, recover or close it from the main window. You will be asked about unsaved changes.",
  ],
  detail: ["错误详情", "Details"],
  retry: ["重试", "Retry"],
  appOpenErrorTitle: ["无法打开演示文稿", "The presentation could not be opened"],
  appOpenErrorDescription: [
    "文件可能已损坏、已被移动，或不是 PPTX 格式。原文件未作任何改动。",
    "The file may be damaged, moved or not a PPTX file. It has not been changed.",
  ],
  openElsewhere: [
    "此文件已在另一个 Lumaro 中打开。请先在那里关闭它。",
    "Another Lumaro has this file open. Close it there first.",
  ],
  openAnother: ["打开其他文件…", "Open another file…"],
  appOpenErrorNewBlank: ["新建空白演示文稿", "New blank presentation"],
});

const causes = defineMessages({
  SLIDES_BOOTSTRAP_FAILED: ["编辑器在启动时遇到了问题。", "The editor ran into a problem while starting."],
  SLIDES_PRELOAD_UNAVAILABLE: ["编辑器未能连接到主程序。", "The editor could not reach the application."],
  SLIDES_RUNTIME_BOOTSTRAP_TIMEOUT: ["等待主程序响应超时。", "The application took too long to answer."],
  IPC_PATH_GRANT_REJECTED: ["打开此文件的授权已失效。", "The permission to open this file has lapsed."],
  IPC_SENDER_REJECTED: ["主程序不再认可此编辑器窗口。", "The application no longer knows this editor."],
  IPC_PERMISSION_DENIED: ["没有访问此演示文稿的权限。", "There is no permission to use this presentation."],
});

const CAUSES = new Map(Object.entries(causes));

/** The failures that are the file's fault, and not the editor's. */
const FILE_CAUSES = new Map([
  ["DOCUMENT_OPEN_FAILED", t.appOpenErrorDescription],
  ["DOCUMENT_OWNED_BY_OTHER_PROCESS", t.openElsewhere],
]);

function ErrorScreen({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  const titleId = useId();
  return (
    <div role="alert" aria-labelledby={titleId} className={styles.screen}>
      <Icon name="fileError" size={48} />
      <h1 id={titleId}>{title}</h1>
      {children}
    </div>
  );
}

interface BootstrapErrorProps {
  readonly code: string;
  readonly detail?: string;
  readonly onRetry: () => void;
  /** Opens another presentation in the place of a broken one, where that is possible. */
  readonly onOpenInstead?: ((what: "picked" | "blank") => void) | undefined;
}

export function BootstrapErrorScreen({ code, detail, onRetry, onOpenInstead }: BootstrapErrorProps) {
  const fileCause = FILE_CAUSES.get(code);
  return (
    <ErrorScreen title={fileCause ? t.appOpenErrorTitle() : t.title()}>
      <p>{(fileCause ?? CAUSES.get(code) ?? causes.SLIDES_BOOTSTRAP_FAILED)()}</p>
      {!fileCause && <p>{t.guidance()}</p>}
      {detail && (
        <Details label={t.detail()} className={styles.detail}>
          {detail}
        </Details>
      )}
      <div className={styles.ways}>
        {fileCause && onOpenInstead && (
          <>
            <Button onClick={() => onOpenInstead("blank")}>{t.appOpenErrorNewBlank()}</Button>
            <Button onClick={() => onOpenInstead("picked")}>{t.openAnother()}</Button>
          </>
        )}
        <Button variant="primary" onClick={onRetry}>
          {t.retry()}
        </Button>
      </div>
    </ErrorScreen>
  );
}

export function OpenErrorScreen({ onNewBlank }: { onNewBlank(): void }) {
  return (
    <ErrorScreen title={t.appOpenErrorTitle()}>
      <p>{t.appOpenErrorDescription()}</p>
      <div className={styles.ways}>
        <Button variant="primary" onClick={onNewBlank}>
          {t.appOpenErrorNewBlank()}
        </Button>
      </div>
    </ErrorScreen>
  );
}
