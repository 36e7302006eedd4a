import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  offer: ["快速了解", "Take a quick look"],
  step: ["新手引导 第 {n} 步，共 {count} 步", "Tour, step {n} of {count}"],
  skip: ["跳过", "Skip"],
  next: ["下一步", "Next"],
  finish: ["开始使用", "Start"],
  writeTitle: ["把要做的事写在这里", "Say here what you need"],
  writeText: [
    "可以粘贴或拖入文件，按 Enter 发送。改动你自己的文件夹之前，会先问你。",
    "Paste or drop in files, mention an expert with @, and press Enter. Agents ask before they change your files.",
  ],
  documentsTitle: ["演示文稿和工作簿，在这里直接编辑", "Edit presentations and workbooks here"],
  documentsText: [
    "新建或打开文件，像平常一样动手改；需要时再请助手帮忙。",
    "Make or open one, and work in it as you are used to. The assistant helps when you ask.",
  ],
  casesTitle: ["不知道从哪开始？看看案例", "Not sure where to begin?"],
  casesText: [
    "每个案例都有现成的成果和提示词，点“创建同款”，改几个词就能发送。",
    "Each case has a result and the request behind it. Create the same, change a few words, and send it.",
  ],
  threadsTitle: ["会话都在这里", "Your conversations are here"],
  threadsText: [
    "任务在后台继续，完成后会有提醒。右键可以置顶、重命名或归档。",
    "Work goes on in the background, and you are told when it is done. Right-click to pin, rename or archive.",
  ],
});
