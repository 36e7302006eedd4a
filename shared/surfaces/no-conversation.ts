/** The refusal of a request from a presentation that no thread has open. The editor knows it by this text. */
export const NO_CONVERSATION = "当前文稿未关联 Lumaro 会话";
