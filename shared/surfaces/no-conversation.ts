/** The refusal of a request from a presentation that isn't open in a thread. The editor recognises it by this text. */
export const NO_CONVERSATION = "当前文稿未关联 Lumaro 会话";
