import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  welcome: ["欢迎使用 Lumaro", "Welcome to Lumaro"],
  local: [
    "会话和模型设置保存在这台电脑上，无需注册账号。",
    "Threads and model settings stay on this computer. No account is needed.",
  ],
  slogan: [
    "AI深度赋能全场景办公，专家团协作决策，安全高效更懂你",
    "AI for all office work: experts that work together, safely and your way",
  ],
  files: ["读懂文件", "Reads your files"],
  filesHint: ["文档、表格和图片，拖入即可", "Drop in documents, sheets and pictures"],
  slides: ["共创演示文稿", "Makes slides with you"],
  slidesHint: ["边对话，边修改", "Talk and edit side by side"],
  consent: ["由你做主", "You decide"],
  consentHint: ["改动你的文件前先征得同意", "It asks before it changes your files"],
  enter: ["进入 Lumaro", "Enter Lumaro"],
  openLink: [
    "请在 Lumaro 桌面应用中使用，或打开本地服务启动时打印的登录链接。",
    "Use the Lumaro desktop application, or open the login link that the local service printed when it started.",
  ],
  agreeAndEnter: ["同意并进入", "Agree and enter"],
  agreeing: ["进入即表示你已阅读并同意", "By entering, you agree to "],
  and: ["和", " and "],
  listComma: ["、", ", "],
  failed: ["登录失败，请稍后重试。", "Signing in has failed. Try again in a moment."],
  failedTitle: ["登录未完成", "Not signed in"],
  again: ["重新登录", "Sign in again"],
  signingIn: ["正在登录…", "Signing in..."],
  waiting: ["正在等待本地服务响应…", "Waiting for the local service..."],
  logoutFailed: ["未能退出登录", "Still signed in"],
});
