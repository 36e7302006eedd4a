/** A small picture of a file's contents. If there is none, the icon of its kind takes the same room. */
import { useEffect, useState } from "react";
import { routePath } from "../../../../shared/conversation/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { isDesktopApp } from "../../desktop/index.ts";
import { DocumentCover } from "../../documents/index.ts";
import { fileIconOf } from "../../file-face/index.ts";
import type { GeneratedFileEntry } from "../generated-files.ts";
import styles from "./cards.module.css";

/** The number of text lines that fit into the picture. */
const LINES = 7;
/** Only this much of the text is searched for those lines. That is more than they need, and keeps the patterns fast. */
const BEGINNING = 4000;
const SOURCE_MARK = /\[\[\d+\]\]\([^)]*\)/g;
const LINK = /!?\[([^\]]*)\]\([^)]*\)/g;

/** The first lines of a report, without its markup. */
function firstLines(text: string): string[] {
  const plain = text.slice(0, BEGINNING).replace(SOURCE_MARK, "").replace(LINK, "$1");
  const lines = plain.split("\n").map((line) => line.replace(/^[\s#>*+-]+|[*_`|]+/g, "").trim());
  return lines.filter((line) => /[\p{L}\p{N}]/u.test(line)).slice(0, LINES);
}

function ReportPage({ path, projectPath }: { readonly path: string; readonly projectPath: string | undefined }) {
  const [lines, setLines] = useState<readonly string[]>([]);
  useEffect(() => {
    const life = new AbortController();
    callBackend("readTexts", { body: { paths: [path], projectPath } }, { signal: life.signal }).then(
      ({ results: [file] }) => !life.signal.aborted && file?.ok && setLines(firstLines(file.content)),
      () => {},
    );
    return () => life.abort();
  }, [path, projectPath]);
  return (
    <span aria-hidden className={styles.report}>
      {lines.map((line, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: lines have no names but their places
        <span key={at}>{line}</span>
      ))}
    </span>
  );
}

interface FilePictureProps {
  readonly entry: GeneratedFileEntry;
  readonly changedAt: number;
  readonly projectPath: string | undefined;
}

export function FilePicture({ entry: { name, path, kind }, changedAt, projectPath }: FilePictureProps) {
  if (kind === "image")
    return <img src={routePath("streamFile", { query: { path } })} alt="" className={styles.picture} />;
  const isDocument = (kind === "ppt" || kind === "xlsx") && isDesktopApp();
  return (
    <span className={styles.page}>
      {isDocument && <DocumentCover of={{ path }} name={name} changedAt={changedAt} iconSize={96} />}
      {kind === "markdown" && <ReportPage key={changedAt} path={path} projectPath={projectPath} />}
      {!isDocument && kind !== "markdown" && <img src={fileIconOf(name)} alt="" width={30} height={30} />}
    </span>
  );
}
