/**
 * Tells whether a message only asks for the work to go on, as "好的，继续吧" and "please carry on" do. A message that also
 * brings up a new topic doesn't.
 */

const HEAD_PARTICLES =
  "那|那么|哪|好|好的|好吧|行|行吧|嗯|哦|噢|喔|哦了|然后|于是|所以|因此|接下来|请|麻烦|辛苦|劳烦|我们|咱们|咱|谢谢|感谢|你|您|你们|大家|帮忙|帮我|给我|来|去|要|得|就|先|直接|赶紧|赶快|快点|再|又|还是|现在|马上|立刻|好了|行了|OK|任务|工作|项目|活|活儿";
const CORE =
  "从上次中断的地方|从上次中断处|按照原计划|按照原样|照原计划|照原样|按原计划|按原样|从上次的地方|从中断的地方|从中断处|按上次的计划|按之前的计划|照旧|照常|从上次|从刚才|从之前|从中断|继续|接着|接著|往下";
const ACTION = "做完|干活|工作|完成|做|执行|干|搞|推进|跑|弄|来|下去";
const TASK_NOUN = "(?:的|原来的|当前的|未完成的|没做完的|剩下的|剩余的|上次的)?(?:任务|工作|项目|活儿|活|进度)";
const TAIL = "吧|呗|啊|呀|哈|呢|哦|噢|喔|嘛|了|啦|咯|哟|谢谢";
const PUNCTUATION = "[\\s。.!！?？,，;；、~～]";

const HEAD = `(?:${HEAD_PARTICLES}|[\\s,，、。.])*`;
const END = `(?:${PUNCTUATION}?(?:${TAIL}))*${PUNCTUATION}*`;

const CONTINUE_PATTERNS: readonly RegExp[] = [
  new RegExp(`^${HEAD}(?:${CORE}){1,2}(?:${ACTION})*(?:${TASK_NOUN})?${END}$`, "i"),
  new RegExp(
    `^${HEAD}(?:继续|接着做|接着)从?(?:上次(?:中断)?|之前|刚才|中断)的?(?:任务|工作|项目|活儿|活)${END}$`,
    "i",
  ),
  new RegExp(
    "^\\s*(?:(?:ok|okay|yes|yeah|sure|alright|good)[\\s,，。.!]+)*(?:(?:please|pls|kindly)[\\s,]+)*" +
      "(?:continue|resume|carry\\s+on|go\\s+ahead|go\\s+on|keep\\s+going|keep\\s+on|proceed)" +
      "(?:\\s+(?:with\\s+)?(?:it|the\\s+task|the\\s+work|the\\s+job|please))*[\\s.!?,]*$",
    "i",
  ),
];

/** Longer messages are never such a request, so the patterns don't have to search whole reports. */
const MAX_LENGTH = 60;

export function asksToContinue(text: string): boolean {
  return text.length <= MAX_LENGTH && CONTINUE_PATTERNS.some((pattern) => pattern.test(text));
}
