/** Replaces the image of a picture, either by a file or by the same image without its background. */
import type { PictureRenderNode } from "../../../pptx-runtime/render/portable.ts";
import { defineMessages, keysAwaiting, showDialog } from "../../ui-kit/index.ts";
import { decodePicture, type PictureSource, pictureOfCanvas, pictureOfFile, sendable } from "../drawing/index.ts";
import {
  api,
  centerOf,
  type EditorCommand,
  type EditorState,
  editor,
  editSlide,
  FIT_WIDTH,
  findNode,
  indexOfCurrentThen,
  inOneStep,
  reportFailure,
  setStatus,
} from "../editor/index.ts";
import { isPicture } from "../format/index.ts";
import { reportUnsupported } from "./insert-picture.ts";
import { naturalSize } from "./placement.ts";
import { onOnePicture, selectedPicture } from "./selected-picture.ts";

const t = defineMessages({
  cutout: ["删除背景", "Remove Background"],
  replace: ["更改图片", "Change Picture"],
  unreadable: ["无法读取这张图片的图像数据。", "The picture's image could not be read."],
  refused: ["未能替换图片，请重试。", "The picture could not be replaced. Please try again."],
  cutOut: ["已删除背景", "Background removed"],
  replaced: ["已更改图片", "Picture changed"],
});

const PICTURE_FILES = ".png,.jpg,.jpeg,.gif,.bmp,.webp,.tif,.tiff";

/** The picture that was selected, as it is now. The document may have changed while the person was choosing. */
function locate(asked: EditorState): PictureRenderNode | undefined {
  const slideIndex = indexOfCurrentThen(asked);
  if (slideIndex === undefined) return undefined;
  const picture = findNode(editor.getState().slides[slideIndex], asked.selectedIds[0] ?? "");
  return isPicture(picture) ? picture : undefined;
}

async function replaceImage(
  asked: EditorState,
  sourceId: string,
  source: PictureSource,
  keepSrcRect: boolean,
): Promise<boolean> {
  const picture = await sendable(source);
  const answer = await editSlide(
    (slideIndex) => api.replacePictureBytes({ slideIndex, sourceId, ...picture, keepSrcRect }),
    asked,
  );
  if (!answer) reportFailure(t.refused());
  else if ("error" in answer) reportUnsupported(answer.ext);
  return answer !== null && !("error" in answer);
}

export const removeBackground: EditorCommand = {
  id: "pictures.removeBackground",
  label: t.cutout,
  icon: "magic",
  ...onOnePicture({ readsImage: true, replacesImage: true }),
  async run(state) {
    const image = await decodePicture(selectedPicture(state)?.dataUrl ?? "").catch(() => null);
    if (!image) return reportFailure(t.unreadable());
    const { CutoutDialog, drawCutout } = await keysAwaiting(import("./cutout-dialog.tsx"));
    const tolerance = await showDialog<number | undefined>((close) => <CutoutDialog image={image} close={close} />);
    const found = locate(state);
    if (tolerance === undefined || !found) return;
    const canvas = document.createElement("canvas");
    drawCutout(canvas, image, tolerance);
    if (await replaceImage(state, found.sourceId, pictureOfCanvas(canvas), true)) setStatus(t.cutOut());
  },
};

function choosePictureFile(): Promise<File | undefined> {
  const input = Object.assign(document.createElement("input"), { type: "file", accept: PICTURE_FILES });
  return new Promise((resolve) => {
    input.onchange = () => resolve(input.files?.[0]);
    input.oncancel = () => resolve(undefined);
    input.click();
  });
}

export const changePicture: EditorCommand = {
  id: "pictures.change",
  label: t.replace,
  icon: "images",
  ...onOnePicture({ replacesImage: true }),
  async run(state) {
    const file = await choosePictureFile();
    if (!file) return;
    const source = await pictureOfFile(file);
    const natural = await naturalSize(source);
    const picture = locate(state);
    if (!picture) return;
    const { sourceId } = picture;
    await inOneStep(async () => {
      if (!(await replaceImage(state, sourceId, source, false))) return;
      setStatus(t.replaced());
      if (!natural) return;
      // The edit may have turned the box, since a photo that lay on its side had a rotation which the new image doesn't
      // need.
      const { box } = locate(state) ?? picture;
      // The new image keeps its proportions, as large as fits where the old one was.
      const scale = Math.min(box.w / natural.width, box.h / natural.height);
      const [w, h, center] = [natural.width * scale, natural.height * scale, centerOf(box)];
      const boxPx = { x: center.x - w / 2, y: center.y - h / 2, w, h };
      await editSlide(
        (slideIndex) => api.editPictureSrcRect({ slideIndex, sourceId, srcRect: null, boxPx, ...FIT_WIDTH }),
        state,
      );
    });
  },
};
