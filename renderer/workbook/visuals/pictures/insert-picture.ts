/** Pictures from files, the clipboard, the screen and the page's own dialogs. */
import { MIB } from "../../../../shared/index.ts";
import { anchorFor, fittedPicture, pictureDataUrl } from "../../drawings/index.ts";
import { isWorkbookBusy, runWorkbookTask, setMessage, type ViewContext } from "../../view/index.ts";
import { addVisual } from "../editing/visual-changes.ts";
import { selectVisual } from "../layer/visual-store.ts";
import { newVisualId, openSheet } from "../new-visual.ts";
import { t } from "../texts.ts";

const TYPES: ReadonlySet<string> = new Set(["image/png", "image/jpeg", "image/gif"]);
const MAX_BYTES = 20 * MIB;
/** The size of a picture that the page can't decode. */
const UNKNOWN = { width: 480, height: 320 } as const;

export interface NewPicture {
  readonly dataUrl: string;
  readonly mediaType: string;
  readonly name: string;
  readonly width: number;
  readonly height: number;
}

/** Inserts a picture at the active cell. A large one is scaled down, so that the cells around it stay visible. */
export function placePicture(
  context: ViewContext,
  { dataUrl, mediaType, name, ...size }: NewPicture,
  target = openSheet(context),
) {
  if (!context.lazyWorkbookRef.current) return setMessage(t.appPictureNeedsFile());
  if (!target) return setMessage(t.appSelectCellFirst());
  const { sheet, row, column, lazy } = target;
  const id = newVisualId("added-shape-", lazy);
  addVisual(context, {
    id,
    sheetId: sheet.getSheetId(),
    kind: "image",
    anchor: anchorFor(sheet, row, column, fittedPicture(size)),
    name,
    mediaType,
    mediaDataUrl: dataUrl,
  });
  selectVisual(id);
  setMessage(t.appPictureInserted());
}

export async function naturalSize(dataUrl: string): Promise<{ readonly width: number; readonly height: number }> {
  const image = new Image();
  image.src = dataUrl;
  try {
    await image.decode();
    return { width: image.naturalWidth, height: image.naturalHeight };
  } catch {
    return UNKNOWN;
  }
}

export async function insertPictureBlob(context: ViewContext, file: Blob, name: string): Promise<void> {
  if (file.size > MAX_BYTES) return setMessage(t.appPictureTooLarge());
  const mediaType = file.type === "image/jpg" ? "image/jpeg" : file.type;
  if (!TYPES.has(mediaType)) return setMessage(t.appPictureBadType());
  try {
    await runWorkbookTask(context, async ({ isCurrent }) => {
      const target = openSheet(context);
      const read = await pictureDataUrl(file);
      if (!read) return;
      const dataUrl = read.replace(/^data:[^;,]*/, `data:${mediaType}`);
      const size = await naturalSize(dataUrl);
      if (!isCurrent()) return;
      try {
        placePicture(context, { dataUrl, mediaType, name, ...size }, target);
      } catch (error) {
        console.error("[xlsx] image insertion failed", error);
        setMessage(t.appPictureFailed());
      }
    });
  } catch (error) {
    console.error("[xlsx] image read failed", error);
    setMessage(t.appPictureFailed());
  }
}

export function insertPictureFromFile(context: ViewContext) {
  if (isWorkbookBusy(context) || !context.gridRef.current) return;
  if (!context.lazyWorkbookRef.current) return setMessage(t.appPictureNeedsFile());
  const input = Object.assign(document.createElement("input"), {
    type: "file",
    accept: "image/png,image/jpeg,image/gif",
  });
  input.addEventListener("change", () => {
    const file = input.files?.[0];
    if (file) void insertPictureBlob(context, file, file.name);
  });
  input.click();
}

type Named = (context: ViewContext, dataUrl: string, width: number, height: number) => void;

const named =
  (name: string): Named =>
  (context, dataUrl, width, height) =>
    placePicture(context, { dataUrl, mediaType: "image/png", name, width, height });

export const insertScreenshotImage = named("Screenshot.png");
export const insertEquationImage = named("Equation.png");

export function insertIconImage(context: ViewContext, dataUrl: string, size: number, iconName: string): void {
  named(`${iconName.replace(/\s+/g, "-")}.png`)(context, dataUrl, size, size);
}
