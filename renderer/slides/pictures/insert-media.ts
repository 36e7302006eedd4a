/** Inserts a video or a sound on the current slide. */
import { defineMessages } from "../../ui-kit/index.ts";
import {
  api,
  type EditorCommand,
  editor,
  editSlide,
  holdingKeys,
  ON_SLIDE,
  reportFailure,
  selectWithKeys,
} from "../editor/index.ts";

const t = defineMessages({
  video: ["视频", "Video"],
  videoFromFile: ["插入此设备上的视频", "Insert a video from this device"],
  audio: ["音频", "Audio"],
  audioFromFile: ["插入此设备上的音频", "Insert a sound from this device"],
  unsupported: ["不支持 {ext} 格式，请先转换。", "{ext} files are not supported. Convert it first."],
});

async function insertMedia(kind: "video" | "audio"): Promise<void> {
  const answer = await editSlide(
    (slideIndex) => api.insertMedia(slideIndex, kind),
    editor.getState().current,
    (added) => {
      selectWithKeys("sourceId" in added ? [added.sourceId] : []);
    },
  );
  if (answer && "error" in answer) reportFailure(t.unsupported({ ext: answer.ext.toUpperCase() }));
}

export const insertVideo: EditorCommand = {
  id: "pictures.insertVideo",
  label: t.video,
  description: t.videoFromFile,
  icon: "video",
  ...ON_SLIDE,
  run: () => holdingKeys(() => insertMedia("video")),
};

export const insertAudio: EditorCommand = {
  id: "pictures.insertAudio",
  label: t.audio,
  description: t.audioFromFile,
  icon: "audio",
  ...ON_SLIDE,
  run: () => holdingKeys(() => insertMedia("audio")),
};
