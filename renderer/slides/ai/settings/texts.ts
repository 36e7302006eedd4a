import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  title: ["AI 设置", "AI Settings"],
  provider: ["服务商", "Provider"],
  custom: ["自定义（兼容 OpenAI）", "Custom (OpenAI-compatible)"],
  model: ["模型", "Model"],
  noModel: ["请填写模型名称。", "Enter the model's name."],
  address: ["接口地址", "Address"],
  badAddress: [
    "地址须以 https:// 开头，且不含用户名和密码。",
    "The address must begin with https:// and hold no login.",
  ],
  key: ["API Key", "API key"],
  keyHint: ["加密保存在这台电脑上。", "The key is kept on this device, encrypted."],
  keyOrConversation: [
    "加密保存在这台电脑上。留空则使用会话的模型。",
    "The key is kept on this device, encrypted. Without one, the conversation's model is used.",
  ],
  needsKey: ["请填写密钥。", "Enter the key."],
  notAnswering: ["已保存，但模型没有应答。{error}", "Saved, but the model doesn't answer. {error}"],
  keySaved: ["已保存，尾号 {ending}", "Saved, ends in {ending}"],
  removeKey: ["移除", "Remove"],
  account: ["Brellow 账户", "Brellow account"],
  signedIn: ["已登录 {email}", "Signed in {email}"],
  signedOut: ["未登录", "Not signed in"],
  signIn: ["登录", "Sign in"],
  waiting: ["请在浏览器中完成登录…", "Finish signing in in your browser…"],
  noSignIn: [
    "此设备上没有 Brellow 的登录组件。请选择其他服务商并填写密钥。",
    "Brellow's sign-in is not installed on this device. Choose another provider and enter its key.",
  ],
  tools: ["登录后允许联网搜索和生成图片", "When signed in, allow web search and picture generation"],
  save: ["保存", "Save"],
  unreadable: [
    "无法读取已保存的设置，请重新填写并保存。",
    "The saved settings can't be read. Enter and save them again.",
  ],
  noKeyStore: [
    "系统的密钥存储不可用，无法安全地保存密钥。",
    "The system's key store is not available, so the key can't be kept safely.",
  ],
  conflict: [
    "设置已在另一个窗口中更改，请关闭后重新打开。",
    "Another window has changed the settings. Open them again.",
  ],
  failed: ["未能保存：{error}", "Could not save: {error}"],
});
