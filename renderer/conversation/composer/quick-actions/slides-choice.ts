/**
 * How a presentation that a draft asks for is to be made. The choice is dropped when the draft no longer asks for one.
 */
import { useEffect, useRef } from "react";
import { z } from "zod";
import { quickActionIn, type Send, skillsNamedIn } from "../../../../shared/conversation/index.ts";
import { storedState } from "../../base/index.ts";

export type SlidesChoice = NonNullable<Send["slides"]>;

const useChoices = storedState(
  "quorvel-slides-choices",
  z.record(z.string(), z.object({ style: z.string().optional(), guided: z.boolean().optional() }).optional()),
  {},
  "sessionStorage",
);

/** The choice for a draft, if it asks for a presentation. Until another style is chosen, the thread's style stays. */
export function useSlidesChoice(draftId: string, text: string, styleOfThread?: string): SlidesChoice | undefined {
  const choice = useChoices((all) => all[draftId]) ?? { style: styleOfThread };
  const asks = asksForSlides(text);
  // A stored draft is loaded after the first render. Its choice must not be dropped before that.
  const asked = useRef(asks);
  useEffect(() => {
    if (asked.current && !asks) useChoices.setState({ [draftId]: undefined });
    asked.current = asks;
  }, [asks, draftId]);
  return asks ? choice : undefined;
}

export function chooseForSlides(draftId: string, choice: SlidesChoice): void {
  useChoices.setState({ [draftId]: choice });
}

/** Whether a draft asks for presentations, by the quick action's chip or by a skill for them. */
export function asksForSlides(text: string): boolean {
  return quickActionIn(text) === "幻灯片" || hasPptSkillInInput(text);
}

function hasPptSkillInInput(text: string): boolean {
  return skillsNamedIn(text).some((name) => /ppt/i.test(name));
}
