import type { PictureRenderNode } from "../../../pptx-runtime/render/portable.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { type EditorState, selectedNode } from "../editor/index.ts";
import { availableFor, isPicture } from "../format/index.ts";

const t = defineMessages({
  selectOne: ["请只选择一张图片", "Select a single picture"],
  media: ["不能用于视频或音频", "Not available for video or audio"],
  noData: ["这张图片没有可用的图像数据", "This picture has no image data"],
  inGroup: ["组合中的图片需先取消组合", "Ungroup the picture first"],
});

const REACHABLE = availableFor(isPicture);

export function selectedPicture(state: EditorState): PictureRenderNode | undefined {
  const node = selectedNode(state);
  return isPicture(node) ? node : undefined;
}

/** The availability of a command for a single picture. Media and members of groups can't be given a new image. */
export function onOnePicture({ readsImage = false, replacesImage = false }) {
  function obstacle(state: EditorState): string | undefined {
    const picture = selectedPicture(state);
    if (!picture) return t.selectOne();
    if (!REACHABLE.enabled(state)) return REACHABLE.whyUnavailable(state);
    if (replacesImage && picture.media) return t.media();
    if (replacesImage && state.enteredGroupId) return t.inGroup();
    return readsImage && !picture.dataUrl ? t.noData() : undefined;
  }
  return {
    enabled: (state: EditorState) => obstacle(state) === undefined,
    whyUnavailable: (state: EditorState) => obstacle(state) ?? "",
  };
}
