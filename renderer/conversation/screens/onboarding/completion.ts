import { z } from "zod";

const CompletionSchema = z.object({
  status: z.enum(["completed", "skipped"]),
  at: z.string().catch(""),
  lastStep: z.number().catch(0),
});
type Completion = z.infer<typeof CompletionSchema>;

const keyFor = (userId: string) => `quorvel-onboarding:${userId}`;

/** Nothing while the user has neither taken nor declined the tour. Storage may be denied, or hold anything. */
export function readOnboardingCompletion(userId: string): Completion | undefined {
  try {
    return CompletionSchema.parse(JSON.parse(localStorage.getItem(keyFor(userId)) ?? ""));
  } catch {
    return undefined;
  }
}

export function storeOnboardingCompletion(userId: string, completion: Completion): void {
  try {
    localStorage.setItem(keyFor(userId), JSON.stringify(completion));
  } catch {
    // It is then offered again.
  }
}
