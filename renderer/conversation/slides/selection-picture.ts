import type { Send } from "../../../shared/conversation/index.ts";
import { clamp, withDeadline } from "../../../shared/index.ts";
import type { SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { control } from "./surface-control.ts";

type ShownBlocks = NonNullable<Send["displayContentBlocks"]>;

/** The margin around the selected elements in the picture. It shows their position on the slide. */
const MARGIN_PX = 12;
/** The time limit for the picture. It may be delayed if the editor is drawing something for agents. */
const MAX_WAIT_MS = 2000;

/**
 * Returns a picture of the selected elements for a message about them. There are no blocks if it isn't finished in
 * time.
 */
export function selectionBlocks(surface: SurfaceHandle): Promise<ShownBlocks> {
  return withDeadline(pictureOf(surface), MAX_WAIT_MS, () => []).catch(() => []);
}

async function pictureOf(surface: SurfaceHandle): Promise<ShownBlocks> {
  const drawn = await control({ kind: "draw-selection", surface });
  const picture = drawn && (await cutOut(drawn.pngBase64, drawn.region));
  if (!picture) return [];
  const { url } = await callBackend("upload", { body: { file: new File([picture], "selection.png") } });
  return [{ type: "image", url, displayOnly: true }];
}

async function cutOut(
  pngBase64: string,
  { x, y, w, h }: { readonly x: number; readonly y: number; readonly w: number; readonly h: number },
): Promise<Blob | undefined> {
  const page = await createImageBitmap(await (await fetch(`data:image/png;base64,${pngBase64}`)).blob());
  const within = (at: number, end: number) => Math.round(clamp(at, 0, end));
  const [left, top] = [within(x - MARGIN_PX, page.width), within(y - MARGIN_PX, page.height)];
  const width = within(x + w + MARGIN_PX, page.width) - left;
  const height = within(y + h + MARGIN_PX, page.height) - top;
  if (width < 1 || height < 1) return undefined;
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d")?.drawImage(page, -left, -top);
  page.close();
  return canvas.convertToBlob();
}
