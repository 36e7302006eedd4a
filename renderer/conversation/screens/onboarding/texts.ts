import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  offer: ["快速了解", "Take a quick look"],
  step: ["新手引导 第 {n} 步，共 {count} 步", "Tour, step {n} of {count}"],
  skip: ["跳过", "Skip"],
  next: ["下一步", "Next"],
  finish: ["开始使用", "Start"],
  writeTitle: ["把要做的事写在这里", "Say here what you need"],
  writeText: [
    "可以粘贴或拖入文件，用 @ 点名专家，按 Enter 发送。智能体改动你的文件前会先问你。",
    "Paste or drop in files, mention an expert with @, and press Enter. Agents ask before they change your files.",
  ],
  casesTitle: ["不知道从哪开始？看看案例", "Not sure where to begin?"],
  casesText: [
    "每个案例都有现成的成果和提示词，点「创建同款」，改几个词就能发送。",
    "Each case has a result and the request behind it. Create the same, change a few words, and send it.",
  ],
  threadsTitle: ["会话都在这里", "Your conversations are here"],
  threadsText: [
    "任务在后台继续，完成后会有提醒。右键可以置顶、重命名或归档。",
    "Work goes on in the background, and you are told when it is done. Right-click to pin, rename or archive.",
  ],
  expertsTitle: ["选一位合适的专家", "Choose the right expert"],
  expertsText: [
    "不同的专家擅长不同的工作，大任务可以交给专家团。也可以创建自己的专家。",
    "Each is good at other work, and a team takes on large tasks. You can also make your own.",
  ],
  modelsTitle: ["模型由你决定", "The models are up to you"],
  modelsText: [
    "在这里添加或更换模型，API Key 加密保存在这台电脑上。",
    "Add or change models here. Your API keys are kept on this computer, encrypted.",
  ],
});
