import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  current: ["当前账号", "Account"],
  deregister: ["注销账号", "Close the account"],
  deregisterText: ["云端账号及其中的数据会被永久删除", "The account and all that the cloud keeps are deleted"],
  deregisterTitle: ["注销云端账号？", "Close your cloud account?"],
  deregisterMessage: [
    "云端账号及其中的数据会被永久删除，无法恢复。本机上的会话和文件会保留。",
    "The account and its data in the cloud are deleted for good. Threads and files on this computer stay.",
  ],
  confirmDeregister: ["确认注销", "Close it"],
  deregisterFailed: ["注销失败", "The account could not be closed"],
  notCancelled: ["云端取消失败,请重试", "The cloud has refused. Try again."],
  networkError: ["网络异常,请重试", "The network failed. Try again."],
});
