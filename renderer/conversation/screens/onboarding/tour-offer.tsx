import { useState } from "react";
import { Button } from "../../../ui-kit/index.ts";
import { useUser } from "../../session/index.ts";
import { readOnboardingCompletion, storeOnboardingCompletion } from "./completion.ts";
import { t } from "./texts.ts";
import { Tour } from "./tour.tsx";

/** Nobody who has come to work is held up by a tour. */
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
