/** The crop tool: its draft, and the edit that ends it. */
import { createStore } from "zustand";
import type { CropRect } from "../../../pptx-runtime/contract/index.ts";
import { compact } from "../../../shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import {
  api,
  currentSlide,
  type EditorCommand,
  editor,
  editSlide,
  FIT_WIDTH,
  pathTo,
  setStatus,
} from "../editor/index.ts";
import { isPicture } from "../format/index.ts";
import { croppedBox, isSameCrop, NO_CROP } from "./crop-geometry.ts";
import { onOnePicture, selectedPicture } from "./selected-picture.ts";

const t = defineMessages({
  crop: ["裁剪", "Crop"],
  remove: ["取消裁剪", "Remove Crop"],
  notCropped: ["这张图片未被裁剪", "This picture is not cropped"],
  howTo: ["拖动裁剪柄；按 Enter 完成，按 Esc 取消", "Drag the crop handles; Enter applies, Esc cancels"],
  applied: ["已裁剪图片", "Picture cropped"],
  removed: ["已取消裁剪", "Crop removed"],
});

/** The crop as it is being dragged. Null until a handle has been moved. */
export const cropDraft = createStore<CropRect | null>(() => null);

export function closeCropTool(): void {
  editor.setState({ tool: { kind: "select" }, status: "" });
}

async function applyCrop(sourceId: string, crop: CropRect): Promise<void> {
  const [picture, group] = pathTo(currentSlide(editor.getState()), sourceId).reverse();
  if (!isPicture(picture) || isSameCrop(crop, picture.srcRect ?? NO_CROP)) return;
  const box = croppedBox(picture.box, picture.srcRect, crop);
  const boxPx = { ...box, x: box.x + (group?.box.x ?? 0), y: box.y + (group?.box.y ?? 0) };
  const srcRect = isSameCrop(crop, NO_CROP) ? null : crop;
  const request = { sourceId, srcRect, boxPx, ...FIT_WIDTH, ...compact({ groupId: group?.sourceId }) };
  const answer = await editSlide((slideIndex) => api.editPictureSrcRect({ slideIndex, ...request }));
  if (answer) setStatus(srcRect ? t.applied() : t.removed());
}

export async function commitCrop(): Promise<void> {
  const { tool } = editor.getState();
  const draft = cropDraft.getState();
  if (tool.kind !== "crop") return;
  closeCropTool();
  if (draft) await applyCrop(tool.sourceId, draft);
}

const CROPPABLE = onOnePicture({ readsImage: true });

export const crop: EditorCommand = {
  id: "pictures.crop",
  label: t.crop,
  icon: "crop",
  ...CROPPABLE,
  checked: (state) => state.tool.kind === "crop",
  async run(state) {
    const picture = selectedPicture(state);
    if (!picture || state.tool.kind === "crop") return commitCrop();
    cropDraft.setState(null, true);
    editor.setState({ tool: { kind: "crop", sourceId: picture.sourceId }, status: t.howTo() });
  },
};

export const removeCrop: EditorCommand = {
  id: "pictures.removeCrop",
  label: t.remove,
  icon: "reset",
  enabled: (state) => CROPPABLE.enabled(state) && selectedPicture(state)?.srcRect !== undefined,
  whyUnavailable: (state) => CROPPABLE.whyUnavailable(state) || t.notCropped(),
  run: ({ selectedIds: [sourceId] }) => sourceId && applyCrop(sourceId, NO_CROP),
};
