import { useState } from "react";
import { z } from "zod";
import { Button } from "../../../ui-kit/index.ts";
import { useUser } from "../../session/index.ts";
import { t } from "./texts.ts";
import { Tour } from "./tour.tsx";

const CompletionSchema = z.object({
  status: z.enum(["completed", "skipped"]),
  at: z.string().catch(""),
  lastStep: z.number().catch(0),
});

const keyFor = (userId: string) => `quorvel-onboarding:${userId}`;

/** Offers the tour without interrupting people who have come to work. */
export function TourOffer({ className }: { readonly className?: string | undefined }) {
  const userId = useUser((user) => user.userId);
  const [isRunning, setRunning] = useState(false);
  if (readOnboardingCompletion(userId)) return null;
  function end(status: "completed" | "skipped", lastStep: number) {
    storeOnboardingCompletion(userId, { status, at: new Date().toISOString(), lastStep });
    setRunning(false);
  }
  return (
    <>
      <Button variant="ghost" icon="help" className={className} onClick={() => setRunning(true)}>
        {t.offer()}
      </Button>
      {isRunning && <Tour onEnd={end} />}
    </>
  );
}

type Completion = z.infer<typeof CompletionSchema>;

/** Whether the person has taken or declined the tour. Undefined if neither, or if storage is unreadable. */
function readOnboardingCompletion(userId: string): Completion | undefined {
  try {
    return CompletionSchema.parse(JSON.parse(localStorage.getItem(keyFor(userId)) ?? ""));
  } catch {
    return undefined;
  }
}

function storeOnboardingCompletion(userId: string, completion: Completion): void {
  try {
    localStorage.setItem(keyFor(userId), JSON.stringify(completion));
  } catch {
    // Without access to storage, the tour will be offered again.
  }
}
