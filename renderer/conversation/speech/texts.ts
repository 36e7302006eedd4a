import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  readAloud: ["朗读", "Read aloud"],
  stopReading: ["停止朗读", "Stop reading"],
  voiceMode: ["语音模式", "Voice mode"],
  reading: ["正在朗读回复", "Reading the reply aloud"],
  paused: ["朗读已暂停", "Reading is paused"],
  waiting: ["新的回复会自动朗读", "New replies are read aloud"],
  pause: ["暂停", "Pause"],
  resume: ["继续", "Go on"],
  skip: ["跳过这条回复", "Skip this reply"],
  leave: ["退出语音模式", "Leave voice mode"],
  dictate: ["语音输入", "Dictate"],
  stopDictation: ["结束语音输入", "Stop dictating"],
  speakUp: ["请说...", "Go ahead..."],
  heard: ["我在听...", "Listening..."],
  noMicrophone: ["未找到可用的麦克风，请检查连接后重试", "No microphone was found. Check that it is connected"],
  microphoneDenied: ["没有使用麦克风的权限", "The microphone may not be used"],
  openSettings: ["打开系统设置", "Open the settings"],
  openSettingsYourself: [
    "无法打开系统设置，请手动允许本应用使用麦克风",
    "The settings can't be opened. Allow this app the microphone there yourself",
  ],
  dictationFailed: ["语音输入已停止", "Dictation has stopped"],
  engineFailed: ["语音识别无法启动，请重试", "Speech recognition can't start. Try again"],
  nothingToRead: ["这条回复没有可以朗读的文字", "This reply has no words to read"],
  failed: ["无法朗读", "It can't be read aloud"],
});
