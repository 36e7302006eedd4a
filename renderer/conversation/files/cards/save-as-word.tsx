/** A report leaves the conversation as the file that an office works with. */
import { useState } from "react";
import { routePath } from "../../../../shared/conversation/index.ts";
import { folderOf, stemOf } from "../../../../shared/index.ts";
import { exportMessages } from "../../../rich-content/index.ts";
import { Button } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { isDesktopApp } from "../../desktop/index.ts";
import { readAiMark, saveDocument, withAiMark } from "../../exports/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { t } from "../texts.ts";
import styles from "./cards.module.css";

interface SaveAsWordProps {
  readonly path: string;
  readonly projectPath: string | undefined;
}

async function save({ path, projectPath }: SaveAsWordProps): Promise<void> {
  const [file] = (await callBackend("readTexts", { body: { paths: [path], projectPath } })).results;
  if (!file?.ok) throw new Error(t.missing());
  const title = stemOf(path);
  const messages = [{ content: withAiMark(file.content, await readAiMark()) }];
  const fileUrl = (linked: string) => routePath("streamFile", { query: { path: linked, projectPath } });
  const content = await exportMessages("docx", { messages, title, fileUrl, basePath: folderOf(path) });
  await saveDocument({ format: "docx", name: title, content }, t.savedAsWord());
}

export function SaveAsWord(props: SaveAsWordProps) {
  const [isSaving, setSaving] = useState(false);
  if (!isDesktopApp()) return null;
  async function run() {
    setSaving(true);
    try {
      await save(props);
    } catch (error) {
      reportErrorToast(error, { fallbackTitle: t.notSavedAsWord() });
    }
    setSaving(false);
  }
  return (
    <Button variant="link" className={styles.act} loading={isSaving} onClick={run}>
      {t.saveAsWord()}
    </Button>
  );
}
