/** How presentations are to be made that are asked for in a draft. It goes when the draft asks for none any more. */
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

/** A thread goes on in the style that it has, until another is chosen. */
export function useSlidesChoice(draftId: string, text: string, styleOfThread?: string): SlidesChoice | undefined {
  const choice = useChoices((all) => all[draftId]) ?? { style: styleOfThread };
  const asks = asksForSlides(text);
  // A stored draft comes only after the first look at it, and still has its choice.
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

/** By the chip for them, or by a skill. */
export function asksForSlides(text: string): boolean {
  return quickActionIn(text) === "幻灯片" || hasPptSkillInInput(text);
}

function hasPptSkillInInput(text: string): boolean {
  return skillsNamedIn(text).some((name) => /ppt/i.test(name));
}
