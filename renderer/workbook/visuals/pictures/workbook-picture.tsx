import type { WorkbookFile } from "../../../../shared/workbook/index.ts";
import { t } from "../texts.ts";
import { type PictureVisual, useWorkbookMedia } from "./workbook-media.ts";

interface Props {
  readonly file: Pick<WorkbookFile, "sessionId"> | undefined;
  readonly visual: PictureVisual;
}

export function WorkbookPicture({ file, visual }: Props) {
  const { id, name, mediaDataUrl, flipH, flipV } = visual;
  const read = useWorkbookMedia(mediaDataUrl ? undefined : file?.sessionId, id);
  const url = mediaDataUrl ?? read.url;
  if (!url && read.unavailable) return <div className="xlsx-visual-unavailable">{t.appImageUnavailable()}</div>;
  if (!url) return <div className="xlsx-visual-loading">{t.appImageLoading()}</div>;
  return (
    <img
      className="xlsx-image"
      src={url}
      alt={name ?? t.appWorkbookImageAlt()}
      draggable={false}
      style={{ scale: flipH || flipV ? `${flipH ? -1 : 1} ${flipV ? -1 : 1}` : undefined }}
    />
  );
}
