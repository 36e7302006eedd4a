import { expect, test } from "vitest";
import { asksToContinue } from "./continue-intent.ts";

test("a request to go on is told from one that brings a new topic", () => {
  const going = `继续|继续吧|好的，继续。|那就继续吧！|请继续完成剩下的任务|继续上次的任务|接着做之前的工作吧|从上次中断的地方继续
    |继续继续|ok继续|好 继续干活|please continue|yes, please continue|Continue.|go ahead please|keep going!
    |continue with the task|proceed with it|carry  on`;
  const other = "继续讨论预算|继续写报告|来|继续继续继续|yescontinue|kindlyproceed|continue the essay|";
  const recognised = (texts: string) => texts.split(/\s*\|/).filter(asksToContinue);
  expect(recognised(going)).toEqual(going.split(/\s*\|/));
  expect(recognised(other)).toEqual([]);
});
