/** Inserts pictures on the current slide. */
import type { SlidesResult } from "../../../pptx-runtime/contract/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { emptyContent, moveIntoContent } from "../arrange/index.ts";
import { isStreamed, type PictureSource, sendable } from "../drawing/index.ts";
import {
  afterEarlierEdits,
  api,
  currentSlide,
  type EditorCommand,
  type EditorState,
  editor,
  editSlide,
  FIT_WIDTH,
  holdingKeys,
  indexOfCurrentThen,
  inOneStep,
  ON_SLIDE,
  type Point,
  RENDER_FIT_WIDTH_PX,
  reportFailure,
  selectWithKeys,
} from "../editor/index.ts";
import { naturalSize, pictureFrame } from "./placement.ts";

const t = defineMessages({
  picture: ["图片", "Picture"],
  fromFile: ["插入此设备上的图片", "Insert a picture from this device"],
  unsupported: [
    "不支持 {ext} 格式的图片，请先转换为 PNG 或 JPG。",
    "{ext} pictures are not supported. Convert it to PNG or JPG first.",
  ],
});

export function reportUnsupported(ext: string): void {
  reportFailure(t.unsupported({ ext: ext.toUpperCase() }));
}

/** Selects an inserted picture if its slide is still shown. Returns its id in that case. */
function showInserted(answer: SlidesResult<"addImageBytes">, asked: EditorState): string | undefined {
  if (!answer) return undefined;
  const isShown = currentSlide(editor.getState())?.slideId === currentSlide(asked)?.slideId;
  if (isShown) selectWithKeys("error" in answer ? [] : [answer.sourceId]);
  if ("error" in answer) reportUnsupported(answer.ext);
  return isShown && !("error" in answer) ? answer.sourceId : undefined;
}

/**
 * Inserts a picture around a point or, without one, in the slide's empty content placeholder or its middle. The slide
 * is the one that was current in `asked`, since people go on while a photo is being read.
 */
export async function insertPicture(source: PictureSource, point?: Point, asked = editor.getState()): Promise<void> {
  const slide = currentSlide(asked);
  if (!slide) return;
  const natural = isStreamed(source) ? undefined : await naturalSize(source);
  // Only the main process knows the size of a streamed picture, and fits it into this room.
  const room = { width: slide.widthPx / 2, height: slide.heightPx / 2 };
  const frame = pictureFrame(isStreamed(source) ? room : natural, slide, point);
  const picture = await sendable(source);
  const insert = async () => {
    const index = indexOfCurrentThen(asked);
    if (index === undefined) return undefined;
    const send = (slideIndex: number) => api.addImageBytes({ slideIndex, ...picture, ...frame, ...FIT_WIDTH });
    return showInserted(await editSlide(send, index), asked);
  };
  // The index is only looked up in turn, since earlier edits may still add or move slides.
  if (point) return void (await afterEarlierEdits(insert));
  await inOneStep(async () => {
    const sourceId = await insert();
    if (sourceId) await moveIntoContent(sourceId, natural?.width);
  });
}

async function insertChosenPicture(state: EditorState): Promise<void> {
  const slide = currentSlide(state);
  const placeholder = slide && emptyContent(slide);
  const place = placeholder ? ([placeholder.sourceId] as const) : ([] as const);
  const answer = await editSlide((index) => api.insertImage(index, RENDER_FIT_WIDTH_PX, ...place));
  if (showInserted(answer, state)) editor.setState({ ribbonTab: "picture" });
}

export const insertPictureFile: EditorCommand = {
  id: "pictures.insert",
  label: t.picture,
  description: t.fromFile,
  icon: "addImage",
  ...ON_SLIDE,
  run: (state) => holdingKeys(() => insertChosenPicture(state)),
};
