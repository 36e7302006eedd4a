import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  cannotPlay: ["无法播放此文件，可以用默认应用打开。", "This file can't be played here. Open it in its default app."],
  lyricsOf: ["{title} 歌词", "Lyrics of {title}"],
  allLyrics: ["完整歌词", "All lyrics"],
  noLyrics: ["暂无歌词", "No lyrics"],
  transport: ["音频播放控制", "Audio controls"],
  play: ["播放音频", "Play"],
  pause: ["暂停音频", "Pause"],
  progress: ["播放进度", "Position"],
  duration: ["总时长", "Duration"],
});
