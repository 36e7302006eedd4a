import { useEffect, useState } from "react";
import { IconButton } from "../../ui-kit/index.ts";
import { usePreviewHost } from "../host.ts";
import { slidePageNumber } from "../preview-kind.ts";
import { usePreviewSession } from "../session.ts";
import type { PreviewSource } from "../source.ts";
import { t } from "../texts.ts";

const besidePage = (path: string, step: number) =>
  path.replace(/(\d+)(\.html?)$/i, (_, number: string, extension: string) => `${Number(number) + step}${extension}`);

/** Buttons for the previous and the next page of a deck written as HTML. */
export function DeckPager({ source: { path, projectPath } }: { readonly source: PreviewSource }) {
  const { call, turnPage } = usePreviewHost();
  const { projectRevision } = usePreviewSession();
  const [there, setThere] = useState<readonly string[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: an agent may have written another page meanwhile
  useEffect(() => {
    const request = new AbortController();
    const { signal } = request;
    const isThere = (page: string) =>
      call("fileMeta", { body: { path: page, projectPath } }, { signal }).then(
        () => [page],
        () => [],
      );
    const pages = [-1, 1].map((step) => isThere(besidePage(path, step)));
    void Promise.all(pages).then((found) => signal.aborted || setThere(found.flat()));
    return () => request.abort();
  }, [call, path, projectPath, projectRevision]);
  if (!turnPage) return null;
  const button = (step: number, icon: "chevronLeft" | "chevronRight", label: string) => {
    const page = besidePage(path, step);
    return (
      <IconButton
        size="sm"
        icon={icon}
        label={label}
        disabled={!there.includes(page)}
        onClick={() => turnPage(path, page)}
      />
    );
  };
  return (
    <>
      {button(-1, "chevronLeft", t.previousPage())}
      {t.page({ n: slidePageNumber(path) ?? 1 })}
      {button(1, "chevronRight", t.nextPage())}
    </>
  );
}
